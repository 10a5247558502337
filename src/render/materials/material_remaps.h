#pragma once

// Remap sets: other materials in place of some, for the costumes of a character or the state of a room. At most one set
// is current, and FindMaterial looks into it when it is asked to.
//
// The main thread selects; any thread adds.

#include "core/types.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

/// False, and nothing is swapped, when there is no such set.
bool SelectMaterialRemapSet(u32 set);
void ClearMaterialRemapSet();
/// What stands for the material in the current set.
NameHash RemapMaterial(NameHash material);

struct MaterialRemap
{
    NameHash mSource;
    NameHash mReplacement;
};

/// `replacement` is for all that the set doesn't name; 0: nothing. False without memory.
bool CreateMaterialRemapSet(u32 set, NameHash replacement = 0);
/// A source that has its replacement already keeps it. False when there is no such set, and without memory.
bool AddMaterialRemap(u32 set, const MaterialRemap &remap);
void FreeMaterialRemapSets();

bool ReadMaterialRemapChunk(const ChunkHeader &header, Stream &stream);
void WriteMaterialRemapChunk(Stream &stream, u32 set, Span<const MaterialRemap> remaps);
}
