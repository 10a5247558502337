#pragma once

#include "core/maths/curve.h"
#include "effects/data/texture_ref.h"

namespace Kovra
{
/// How one kind of particle looks and how long it lives. Curves run over its age, from 0 to 1.
struct ParticleTemplate
{
    enum Flags : u32
    {
        Lit = 0x1,              // coloured by the light around the effect
        Stretched = 0x2,        // along its path
        KeepsAngle = 0x4,       // whatever its curve says
        OneOfEightViews = 0x20, // the texture has a row for each side from which it may be seen
        FlipsAcross = 0x80,     // half of them
        FlipsDown = 0x100,
        Tumbles = 0x200, // turns in all directions
        SpinsBothWays = 0x400,
        // Lie in a plane of the effect instead of facing the camera.
        AcrossX = 0x1000,
        AcrossY = 0x2000,
        AcrossZ = 0x4000,
        FixedAngle = 0x8000,
        FadesNear = 0x10000,
        RandomLifetime = 0x20000,
        ScalesWithEffect = 0x40000,
        FadesFar = 0x100000,
        // Only one side faces the camera.
        UprightY = 0x800000,
        UprightZ = 0x1000000,
        KeepsPictureShape = 0x2000000,
        Stays = 0x4000000, // restarts its life and doesn't move
        DrawnAhead = 0x10000000,
    };

    Vector4Track mColourTrack;   // linear, with alpha
    FloatCurve mSizeCurve;       // half of a side in metres
    FloatCurve mTurnCurve;       // in turns
    FloatCurve mSizeSpreadCurve; // the fraction of the size that some of them may lack

    f32 mLifetime = 1; // seconds
    f32 mLifetimeSpread = 0;
    f32 mStretchTime = 0.1f; // seconds of its path that it covers
    f32 mAngle = 0;          // degrees
    u32 mAngleCount = 1;     // from 2 on: so many angles, evenly spread
    // Metres from the camera.
    f32 mNearFadeEnd = 1;
    f32 mNearFadeStart = 0.5f;
    f32 mFarFadeStart = 100;
    f32 mFarFadeEnd = 200;
    f32 mSoftness = 0; // how gently it ends where it meets a surface, in parts of its size

    TextureRef mTexture;
    u32 mFlags = 0;
    NameHash mBirthSound = 0;

    f32 GetLongestLife() const { return mLifetime + (mFlags & RandomLifetime ? mLifetimeSpread : 0); }
    /// Lifetime of one particle, in seconds.
    f32 GetLifetime(f32 seed) const
    {
        const f32 part = seed * 10;
        return mFlags & RandomLifetime ? mLifetime + (part - f32(i32(part))) * mLifetimeSpread : mLifetime;
    }
};

/// Returns false for data that is damaged or of another version.
bool ReadParticleTemplate(ParticleTemplate &particle, Stream &stream, u32 version);
/// Writes a whole chunk. The texture must come before it in the file, or in a file that is loaded before.
void WriteParticleTemplate(Stream &file, const char *name, const ParticleTemplate &particle, const char *texture);

/// Returns the brightness that old particles pass on to the effects after them in their file, and clears it. Below 0:
/// none. Loader thread.
f32 TakeCarriedProbeScale();
}
