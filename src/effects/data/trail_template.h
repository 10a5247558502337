#pragma once

#include "core/maths/curve.h"
#include "effects/data/texture_ref.h"

namespace Kovra
{
/// A ribbon behind something that moves. Names say what is known; the rest belongs to whoever draws trails.
struct TrailTemplate
{
    static constexpr u32 kSettings = 12;
    enum Setting : u32
    {
        Lifetime = 4, // seconds
        ParticleLifeLimit = 5,
        Flags = 11,
    };

    FloatCurve mCurve0;
    Vector3 mAxis = {0, 1, 0};
    FloatCurve mCurve1;
    f32 mValues[5] = {1, 1, 0, 1, 0};
    Vector3Track mTrack;
    TextureRef mTexture;
    Vector4Track mColourTrack;
    FloatCurve mCurve2, mCurve3, mCurve4;
    f32 mSettings[kSettings] = {1, 1, 10, 1, 1, 1, 10, 0, 1, 100, 200, 0}; // some are whole numbers in their bits
};

bool ReadTrailTemplate(TrailTemplate &trail, Stream &stream, u32 version);
/// A whole chunk.
void WriteTrailTemplate(Stream &file, const char *name, const TrailTemplate &trail, const char *texture);
}
