#pragma once

// The light that surrounds a model: from the level's light probes, and for translucent materials also from the lamps
// and the sun, since no light pass reaches those.

#include "render/materials/material_drawing.h"

namespace Kovra
{
class ModelInstance;

/// Cached in each instance, so that a still one needs no search and no ray.
struct ObjectLightingRecord
{
    AmbientLight mAmbient; // from the probes at the position
    Vector3 mPosition;
    u32 mProbeChanges = 0; // GetLightProbeChanges at that time
    bool mHasProbes = false;
    bool mIsWalking = false; // moved only a little: blend to the new light
    bool mSeesSun = false;
    bool mHasSunTest = false;
};

/// Ignores moves of less than 10 cm, unless a lamp has been lit or put out meanwhile. While the model walks, each
/// further step blends towards the light at the new position, since a lamp around the corner may suddenly come into
/// reach of the probes.
void MoveLightingRecord(ObjectLightingRecord &record, const Vector3 &position);

/// Fills gObjectLighting. addLights: for translucent materials.
void UpdateObjectLighting(ObjectLightingRecord &record, bool addLights);

/// Fills gObjectLighting before a model is drawn, with flags of ModelInstance::DrawFlag.
void PrepareModelLighting(ModelInstance &instance, u32 drawFlags);

/// Returns red, green and blue on a surface that faces this direction, and 1.
Vector4 EvaluateLightingAlong(const AmbientLight &light, const Vector3 &direction);
}
