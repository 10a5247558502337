#pragma once

#include "core/maths/curve.h"
#include "effects/data/texture_ref.h"

namespace Kovra
{
/// A ribbon behind something that moves, or a line that is laid at once.
struct TrailTemplate
{
    static constexpr u32 kSettings = 12;
    enum Setting : u32
    {
        PatternSpeed,
        PatternRepeat,
        Length,    // metres
        Spacing,   // metres between two points
        Lifetime,  // seconds of its path that a trail shows
        Fading,    // seconds until it is gone
        PointRate, // points a second
        NearFadeStart,
        NearFadeEnd,
        FarFadeStart,
        FarFadeEnd,
        FlagBits, // a whole number
    };
    enum Flag : u32
    {
        ByDistance = 1, // points have a spacing; else so many a second
        Drifts = 2,
        IsTurbulent = 4,
        FacesCamera = 0x10, // else it stands upright, as its source does
        FadesNear = 0x20,
        FadesFar = 0x40,
        HasOneAge = 0x80,    // the whole ribbon has the colour and width of its age
        IsDisplaced = 0x100, // lines follow mTrack
        IsBeam = 0x200,      // straight ahead, laid once
        HasPattern = 0x400,
        FillsPicture = 0x800, // its end is the curves' end, however short it is
        IsSmooth = 0x1000,
        AgesWhenStopped = 0x2000,
        HidesEndOn = 0x4000,
        Lit = 0x8000,
        StopsAtOnce = 0x10000,
    };

    FloatCurve mDriftCurve;
    Vector3 mAxis = {0, 1, 0}; // direction of the drift
    FloatCurve mTurbulenceCurve;
    // Across, up and over time for the turbulence; how often mTrack repeats in a metre; how fast the picture runs on.
    f32 mValues[5] = {1, 1, 0, 1, 0};
    Vector3Track mTrack;
    TextureRef mTexture;
    Vector4Track mColourTrack; // from the head to the end
    FloatCurve mAlphaCurve;    // over its age
    FloatCurve mWidthCurve;    // metres
    FloatCurve mPatternCurve;  // factor of the width
    f32 mSettings[kSettings] = {1, 1, 10, 1, 1, 1, 10, 0, 1, 100, 200, 0};

    u32 GetFlags() const { return __builtin_bit_cast(u32, mSettings[FlagBits]); }
    void SetFlags(u32 flags) { mSettings[FlagBits] = __builtin_bit_cast(f32, flags); }
};

bool ReadTrailTemplate(TrailTemplate &trail, Stream &stream, u32 version);
/// Writes a whole chunk.
void WriteTrailTemplate(Stream &file, const char *name, const TrailTemplate &trail, const char *texture);
}
