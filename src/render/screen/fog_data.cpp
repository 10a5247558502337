#include "render/screen/fog.h"

#include "core/streams/primitives.h"
#include "resources/chunks/chunk_file.h"

#include <cmath>

namespace Kovra
{
static constexpr u32 kChunkType = ChunkCode("FOG ");
static constexpr u32 kChunkVersion = 1;
static constexpr u32 kSettingsVersion = 1;

// In the chunk's header.
static constexpr u32 kIsOnFlag = 1;
static constexpr u32 kUseCurveFlag = 2;

/// Replaces NaN, which would spread over the whole picture.
static f32 ReadFinite(Stream &stream)
{
    const f32 value = ReadStreamF32(stream);
    if (!std::isfinite(value))
    {
        stream.Fail("a value of the fog is no number");
        return 0;
    }
    return value;
}

static void ReadCommonPart(FogSettings &fog, Stream &stream)
{
    fog.mColour.x = ReadFinite(stream);
    fog.mColour.y = ReadFinite(stream);
    fog.mColour.z = ReadFinite(stream);
    fog.mColour.w = ReadFinite(stream);
    fog.mRange.mStart = ReadFinite(stream);
    fog.mRange.mEnd = ReadFinite(stream);
    RefreshRange(fog.mRange);
    fog.mMaxDensity = ReadFinite(stream);
    fog.mAuxAmount = ReadFinite(stream);
}

static void WriteCommonPart(const FogSettings &fog, Stream &stream)
{
    WriteStreamF32(stream, fog.mColour.x);
    WriteStreamF32(stream, fog.mColour.y);
    WriteStreamF32(stream, fog.mColour.z);
    WriteStreamF32(stream, fog.mColour.w);
    WriteStreamF32(stream, fog.mRange.mStart);
    WriteStreamF32(stream, fog.mRange.mEnd);
    WriteStreamF32(stream, fog.mMaxDensity);
    WriteStreamF32(stream, fog.mAuxAmount);
}

/// Alpha in the highest byte, then red, green, blue.
static u32 PackFogColour(const Vector4 &colour)
{
    const auto pack = [](f32 part) { return static_cast<u32>(std::lround(ClampToUnit(part) * 255)); };
    return pack(colour.w) << 24 | pack(colour.x) << 16 | pack(colour.y) << 8 | pack(colour.z);
}

bool ReadFogSettings(FogSettings &settings, Stream &stream)
{
    if (ReadStreamU32(stream) > kSettingsVersion)
    {
        return false;
    }
    ReadCommonPart(settings, stream);
    ReadStreamF32(stream); // what follows from the range
    ReadStreamU32(stream); // and from the colour
    settings.mUseCurve = ReadStreamBool(stream);
    settings.mCurveShape.x = ReadFinite(stream);
    settings.mCurveShape.y = ReadFinite(stream);
    const FloatCurve none;
    CopyCurve(settings.mCurve, none);
    if (ReadStreamBool(stream))
    {
        ReadCurve(settings.mCurve, stream);
    }
    return !stream.HasFailed();
}

void WriteFogSettings(const FogSettings &settings, Stream &stream)
{
    WriteStreamU32(stream, kSettingsVersion);
    WriteCommonPart(settings, stream);
    WriteStreamF32(stream, settings.mRange.mInverseLength);
    WriteStreamU32(stream, PackFogColour(settings.mColour));
    WriteStreamBool(stream, settings.mUseCurve);
    WriteStreamF32(stream, settings.mCurveShape.x);
    WriteStreamF32(stream, settings.mCurveShape.y);
    const bool hasCurve = settings.mUseCurve && !settings.mCurve.mSamples.IsEmpty();
    WriteStreamBool(stream, hasCurve);
    if (hasCurve)
    {
        WriteCurve(settings.mCurve, stream, true, false);
    }
}

bool ReadFogChunk(const ChunkHeader &header, Stream &stream)
{
    FogSettings fog;
    const bool hasSettings = header.mVersion == kChunkVersion;
    if (hasSettings)
    {
        ReadCommonPart(fog, stream);
        fog.mCurveShape.x = ReadFinite(stream);
        fog.mCurveShape.y = ReadFinite(stream);
    }
    if (stream.HasFailed())
    {
        return false;
    }
    SetFogSwitch((header.mFourth & kIsOnFlag) != 0);
    SetFogUseCurve((header.mFourth & kUseCurveFlag) != 0);
    if (hasSettings)
    {
        SetFogColour(fog.mColour);
        SetFogStart(fog.mRange.mStart);
        SetFogEnd(fog.mRange.mEnd);
        SetFogMaxDensity(fog.mMaxDensity);
        SetFogAuxAmount(fog.mAuxAmount);
        SetFogCurveShape(fog.mCurveShape.x, fog.mCurveShape.y);
    }
    return true;
}

void WriteFogChunk(Stream &stream, const FogSettings &settings)
{
    BeginChunk(stream, kChunkType, kChunkVersion, kIsOnFlag | (settings.mUseCurve ? kUseCurveFlag : 0));
    WriteCommonPart(settings, stream);
    WriteStreamF32(stream, settings.mCurveShape.x);
    WriteStreamF32(stream, settings.mCurveShape.y);
    EndChunk(stream);
}

void StartFog()
{
    SetChunkReader(kChunkType, ReadFogChunk);
}
}
