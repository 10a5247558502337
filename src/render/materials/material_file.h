#pragma once

// Materials in chunk files, and the lookup rows that go with them: 256 texels for each material, which tell lights how
// the surface reflects them.

#include "core/types.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;
struct MaterialRecord;
struct Resource;

/// Adds the materials that aren't there yet.
bool ReadMaterialChunk(const ChunkHeader &header, Stream &stream);
/// The file's lookup rows follow in the order of the materials.
void WriteMaterialChunk(Stream &stream, Span<const MaterialRecord> materials);

inline constexpr u32 kLookupRowTexels = 256;
inline constexpr u32 kMaxLookupRows = 1024;

/// Four numbers from 0 to 2 for each texel; 1 to begin with, for a plain surface. Lights read them:
///   red, green, blue   times the albedo, by the cosine between normal and light: grazing at the first texel
///   alpha              what is above 1 is a highlight, by 1 - sqrt(1 - cosine) between the normal and the direction
///                      halfway between light and eye: mirrored at the last texel
struct LookupRow
{
    LookupRow();

    f32 mTexels[kLookupRowTexels][4];
};

/// Takes the render lock. Without a device the rows are only counted.
bool LoadMaterialLookupRows(const Resource &resource, Stream &stream);
void WriteMaterialLookupRows(Stream &stream, Span<const LookupRow> rows);

/// Writes the materials, and a plain row for each.
void WritePlainMaterials(Stream &stream, Span<const MaterialRecord> materials);
}
