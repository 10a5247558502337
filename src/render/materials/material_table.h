#pragma once

// All materials by the hash of their name.
//
// Any thread finds materials while others load; loading only adds. The main thread alone takes away, while nothing
// loads and no job runs.

#include "render/materials/material.h"

namespace Kovra
{
/// With 0, or when there is none of that name, the default material. Null only while that is missing, too. useRemap:
/// through the current remap set (material_remaps.h).
const MaterialRecord *FindMaterial(NameHash material, bool useRemap = true);

/// What collision asks: SurfaceFlag. 0 for unknown ones.
u16 GetMaterialFlags(NameHash material);

/// For loading. The first of a name stays: this gives the one that is in the table from now on, null without memory.
MaterialRecord *InsertMaterial(const MaterialRecord &material, bool &outIsNew);

/// Changes when materials come, go or are swapped: then what was made of them is worked out anew.
u32 GetMaterialRevision();
void RaiseMaterialRevision();

// Main thread.

/// Each frame, after the texture animations: what they do to collision.
void UpdateMaterialFlags();

/// Whatever is loaded from now on goes with the level.
void EndStartupMaterials();
/// The level's materials, or all of them.
void ClearMaterials(bool all);

// Lookup rows are given out in the order of the data: first the materials of a file take theirs, then the file's rows
// are loaded.
u32 GetNextLookupRow();
void TakeLookupRows(u32 count);
}
