#pragma once

#include "core/maths/curve.h"
#include "effects/data/spawn_shape.h"

namespace Kovra
{
/// An emitter or a trail as a part of an effect.
struct EffectElement
{
    NameHash mTemplate = 0;
    Vector3 mOffset;
    Matrix3 mOrientation;
    f32 mStartTime = 0; // seconds into the pass
    SpawnShape mShape;
    u32 mUnused = 0;  // only stored
    i32 mParent = -1; // the trail that follows this emitter's particles
    bool mIsTrail = false;
};

/// An effect as it is spawned: its parts, its light and its sound.
struct EffectTemplate
{
    enum Flags : u32
    {
        HasLight = 0x1,
        Loops = 0x2,
        CarriesParticles = 0x8, // when it moves
        Prewarms = 0x40,        // has run for a pass when it is first seen
        LightForEachParticle = 0x100,
        IsOverlay = 0x200, // drawn over the finished picture
        UpdatesInPass = 0x800,
        IsOverlay2 = 0x1000,
        IsTranslucent = 0x2000, // drawn among the translucent models
        LightFades = 0x4000,    // with the distance
    };

    DynamicArray<EffectElement> mElements;
    // Its light, over the pass.
    Vector4Track mLightColourTrack;
    FloatCurve mLightIntensityCurve;
    i32 mLightElement = -1; // element whose particles shine; -1: all
    f32 mLightRadius = 1;
    f32 mLightFalloffStart = 0; // the fraction of the radius that has full strength
    f32 mLightFadeStart = 100;  // metres from the camera
    f32 mLightFadeLength = 10;

    f32 mPassDuration = 10; // seconds; 0: until it is stopped
    NameHash mSound = 0;
    f32 mProbeScale = 0.5f; // how bright lit particles are in the light around them
    u32 mFlags = 0;
};

bool ReadEffectTemplate(EffectTemplate &effect, Stream &stream, u32 version);
/// Writes a whole chunk.
void WriteEffectTemplate(Stream &file, const char *name, const EffectTemplate &effect);
}
