#pragma once

// Between the files of this folder.

#include "world/world_object.h"

namespace Kovra
{
struct ChunkHeader;

bool ReadTemplateChunk(const ChunkHeader &header, Stream &stream);
/// Those that a newer version has replaced, when no object is left.
void FreeReplacedTemplates();
void ClearObjectTemplates();

/// Whether a member exists while it is off.
bool KeepsMember(const ObjectTemplate &objectTemplate);

/// Compounds within compounds. Data in which one contains itself ends here; deeper ones would have no path anyway.
inline constexpr u8 kDeepestNesting = 16;
/// Of one container. A compound that names itself several times would multiply with each level.
inline constexpr u32 kMostObjects = 4096;

/// Its events and its place in the update list.
void ForgetObject(const ObjectReference &object);
}
