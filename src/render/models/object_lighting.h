#pragma once

// The light that surrounds a model: from the level's light probes, and for translucent materials also from the lamps
// and the sun, since no light pass reaches those.

#include "render/materials/material_drawing.h"

namespace Kovra
{
class ModelInstance;

/// Kept by each instance, so that a still one costs no search and no ray.
struct ObjectLightingRecord
{
    AmbientLight mAmbient; // from the probes at the position
    Vector3 mPosition;
    u32 mProbeChanges = 0; // that the probes had seen by then
    bool mHasProbes = false;
    bool mIsWalking = false; // it had probes a step ago
    bool mSeesSun = false;
    bool mHasSunTest = false;
};

/// Steps of less than 10 cm keep what is there, unless a lamp has been lit or put out meanwhile. Over the next ones the
/// light goes to what it is at the new place, since a lamp around the corner may come into the reach of the probes at
/// once.
void MoveLightingRecord(ObjectLightingRecord &record, const Vector3 &position);

/// Fills gObjectLighting. addLights: for translucent materials.
void UpdateObjectLighting(ObjectLightingRecord &record, bool addLights);

/// Fills gObjectLighting before a model is drawn, with flags of ModelInstance::DrawFlag.
void PrepareModelLighting(ModelInstance &instance, u32 drawFlags);

/// Red, green, blue on a surface that looks this way, and 1.
Vector4 EvaluateLightingAlong(const AmbientLight &light, const Vector3 &direction);
}
