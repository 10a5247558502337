#pragma once

// Remap sets replace some materials by others, for the costumes of a character or the state of a room. At most one set
// is current, and FindMaterial applies it on request.
//
// The main thread selects; any thread adds.

#include "core/types.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

/// Returns false if there is no such set; then nothing is remapped.
bool SelectMaterialRemapSet(u32 set);
void ClearMaterialRemapSet();
/// Returns the material's replacement in the current set.
NameHash RemapMaterial(NameHash material);

struct MaterialRemap
{
    NameHash mSource;
    NameHash mReplacement;
};

/// `replacement`: for all materials that the set doesn't name; 0: none. Returns false if out of memory.
bool CreateMaterialRemapSet(u32 set, NameHash replacement = 0);
/// Keeps the replacement of a source that already has one. Returns false if there is no such set or if out of memory.
bool AddMaterialRemap(u32 set, const MaterialRemap &remap);
void FreeMaterialRemapSets();

bool ReadMaterialRemapChunk(const ChunkHeader &header, Stream &stream);
void WriteMaterialRemapChunk(Stream &stream, u32 set, Span<const MaterialRemap> remaps);
}
