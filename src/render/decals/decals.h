#pragma once

// Decals: marks that stay on surfaces, such as bullet holes, blood and burns.
//
//   decal_types.h      what they look like: groups of pictures by name, from the data
//   decal_clip.h       clips triangles to the box of a decal
//   decal_list.h       the current decals, with their vertices
//   world_decals.cpp   on the level
//   model_decals.cpp   on models, whose bones carry them along
//
//     DecalPlacement place = {.mPosition = hit, .mNormal = normal, .mDirection = way};
//     if (PickDecal(HashName("Holes.Stone"), place.mDecal))
//         PlaceWorldDecal(place);
//
// Main thread.

#include "core/maths/vector.h"
#include "render/decals/decal_types.h"

namespace Kovra
{
class ModelInstance;

struct DecalPlacement
{
    Decal mDecal;
    Vector3 mPosition;
    Vector3 mNormal;    // unit vector out of the surface
    Vector3 mDirection; // of the impact; models are searched along it
    f32 mTurn = 0;      // around the normal, radians
    f32 mScale = 1;
};

/// Returns false if there is no surface.
bool PlaceWorldDecal(const DecalPlacement &place);
/// Places it on the visible parts of the model, but not on its attachments.
bool PlaceModelDecal(ModelInstance &model, const DecalPlacement &place);

/// Call it before a model is deleted or its parts change.
void DropModelDecals(const ModelInstance &model);

u32 GetWorldDecalCount();
u32 GetModelDecalCount();

// The program's tables

/// Start-up, with the device if there is one.
void StartDecals();
void ShutdownDecals();
/// Call it when a level is unloaded.
void ClearDecals();
/// Update task: removes expired decals.
void UpdateDecals();
/// Render pass: draws into the G-buffer, after everything opaque.
void DecalsPass();
}
