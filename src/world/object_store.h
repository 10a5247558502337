#pragma once

// Private to this folder.

#include "world/world_object.h"

namespace Kovra
{
struct ChunkHeader;

bool ReadTemplateChunk(const ChunkHeader &header, Stream &stream);
/// Frees templates that a newer version has replaced. Call it when no object is left.
void FreeReplacedTemplates();
void ClearObjectTemplates();

/// Returns true if a member exists even while it is off.
bool KeepsMember(const ObjectTemplate &objectTemplate);

/// Limit of compounds within compounds. It stops data in which one contains itself; deeper ones would have no path
/// anyway.
inline constexpr u8 kDeepestNesting = 16;
/// Limit of one container. A compound that contains itself several times would multiply with each level.
inline constexpr u32 kMostObjects = 4096;

/// Removes its events and its entry in the update list.
void ForgetObject(const ObjectReference &object);
}
