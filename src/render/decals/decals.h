#pragma once

// Marks that stay on surfaces: bullet holes, blood, burns.
//
//   decal_types.h      what they look like: groups of pictures by name, from the data
//   decal_clip.h       cuts triangles to the box that a mark is pressed through
//   decal_list.h       marks that live, with their vertices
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
    Vector3 mNormal;    // out of the surface, of length 1
    Vector3 mDirection; // of what left the mark; models are searched along it
    f32 mTurn = 0;      // around the normal, radians
    f32 mScale = 1;
};

/// False when there is no surface.
bool PlaceWorldDecal(const DecalPlacement &place);
/// On what the model shows now. What hangs on it gets none.
bool PlaceModelDecal(ModelInstance &model, const DecalPlacement &place);

/// Before a model goes, or gets other parts.
void DropModelDecals(const ModelInstance &model);

u32 GetWorldDecalCount();
u32 GetModelDecalCount();

// The program's tables

/// Start-up, with the device if there is one.
void StartDecals();
void ShutdownDecals();
/// When a level goes.
void ClearDecals();
/// An update task: ends old marks.
void UpdateDecals();
/// Into the G-buffer, behind all that is opaque.
void DecalsPass();
}
