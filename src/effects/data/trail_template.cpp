#include "effects/data/trail_template.h"

#include "effects/data/template_chunk.h"

namespace Kovra
{
static constexpr u32 kVersion = 8;

bool ReadTrailTemplate(TrailTemplate &trail, Stream &stream, u32 version)
{
    if (version != kVersion)
    {
        return false;
    }
    ReadFiniteCurve(trail.mDriftCurve, stream);
    for (u32 axis = 0; axis < 3; ++axis)
    {
        trail.mAxis[axis] = ReadStreamFiniteF32(stream);
    }
    ReadFiniteCurve(trail.mTurbulenceCurve, stream);
    for (u32 i = 0; i < 3; ++i)
    {
        trail.mValues[i] = ReadStreamFiniteF32(stream);
    }
    ReadFiniteCurve(trail.mTrack, stream);
    trail.mValues[3] = ReadStreamFiniteF32(stream);
    ReadTextureRef(trail.mTexture, stream);
    trail.mValues[4] = ReadStreamFiniteF32(stream);
    ReadFiniteCurve(trail.mColourTrack, stream);
    ReadFiniteCurve(trail.mAlphaCurve, stream);
    ReadFiniteCurve(trail.mWidthCurve, stream);
    ReadFiniteCurve(trail.mPatternCurve, stream);
    for (u32 i = 0; i < TrailTemplate::FlagBits; ++i)
    {
        trail.mSettings[i] = ReadStreamFiniteF32(stream);
    }
    trail.SetFlags(ReadStreamU32(stream));
    return !stream.HasFailed();
}

void WriteTrailTemplate(Stream &file, const char *name, const TrailTemplate &trail, const char *texture)
{
    BeginTemplateChunk(file, "FXTT", kVersion, name);
    WriteSampledCurve(trail.mDriftCurve, file);
    WriteStreamVector3(file, trail.mAxis);
    WriteSampledCurve(trail.mTurbulenceCurve, file);
    WriteStreamBytes(file, 3 * sizeof(f32), trail.mValues);
    WriteSampledCurve(trail.mTrack, file);
    WriteStreamF32(file, trail.mValues[3]);
    WriteTextureRef(trail.mTexture, texture, file);
    WriteStreamF32(file, trail.mValues[4]);
    WriteSampledCurve(trail.mColourTrack, file);
    WriteSampledCurve(trail.mAlphaCurve, file);
    WriteSampledCurve(trail.mWidthCurve, file);
    WriteSampledCurve(trail.mPatternCurve, file);
    WriteStreamBytes(file, sizeof(trail.mSettings), trail.mSettings);
    EndChunk(file);
}
}
