#pragma once

// All materials by the hash of their name.
//
// Any thread may find materials while others load, since loading only adds. Only the main thread removes them, while
// nothing loads and no job runs.

#include "render/materials/material.h"

namespace Kovra
{
/// Returns the default material for 0 and for unknown names; null only if that is missing too. useRemap: applies the
/// current remap set (material_remaps.h).
const MaterialRecord *FindMaterial(NameHash material, bool useRemap = true);

/// Returns the SurfaceFlag bits that collision uses; 0 for unknown materials.
u16 GetMaterialFlags(NameHash material);

/// For loading. Keeps the first material of a name. Returns the one that is in the table, or null if out of memory.
MaterialRecord *InsertMaterial(const MaterialRecord &material, bool &outIsNew);

/// Changes when materials are added, removed or remapped, so that derived data can be updated.
u32 GetMaterialRevision();
void RaiseMaterialRevision();

// Main thread.

/// Each frame, after the texture animations: applies them to the collision flags.
void UpdateMaterialFlags();

/// Materials that are loaded from now on are freed with the level.
void EndStartupMaterials();
/// Frees the level's materials, or all of them.
void ClearMaterials(bool all);

// Lookup rows are given out in the order of the data: first the materials of a file take theirs, then the file's rows
// are loaded.
u32 GetNextLookupRow();
void TakeLookupRows(u32 count);
}
