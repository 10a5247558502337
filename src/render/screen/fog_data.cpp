#include "render/screen/fog.h"

#include "core/streams/record_fields.h"
#include "resources/chunks/chunk_file.h"

#include <cmath>

namespace Kovra
{
static constexpr u32 kChunkType = ChunkCode("FOG ");
static constexpr u32 kChunkVersion = 1;

// In the chunk's header.
static constexpr u32 kIsOnFlag = 1;
static constexpr u32 kUseCurveFlag = 2;

static void TransferCommonPart(RecordFields &fields, const FogSettings &fog)
{
    fields(fog.mColour, fog.mRange.mStart, fog.mRange.mEnd, fog.mMaxDensity, fog.mAuxAmount);
    if (fields.IsReading())
    {
        RefreshRange(fields.Edit(fog.mRange));
    }
}

/// Alpha in the highest byte, then red, green, blue.
static u32 PackFogColour(const Vector4 &colour)
{
    const auto pack = [](f32 part) { return static_cast<u32>(std::lround(ClampToUnit(part) * 255)); };
    return pack(colour.w) << 24 | pack(colour.x) << 16 | pack(colour.y) << 8 | pack(colour.z);
}

void TransferFields(RecordFields &fields, const FogSettings &settings)
{
    fields.Version(1);
    TransferCommonPart(fields, settings);
    // What follows from the range and from the colour.
    fields.Value(__builtin_bit_cast(u32, settings.mRange.mInverseLength));
    fields.Value(PackFogColour(settings.mColour));
    fields(settings.mUseCurve, settings.mCurveShape);
    const bool hasCurve = fields.Value(settings.mUseCurve && !settings.mCurve.mSamples.IsEmpty());
    if (fields.IsReading())
    {
        const FloatCurve none;
        CopyCurve(fields.Edit(settings.mCurve), none);
    }
    fields.If(hasCurve, settings.mCurve);
}

bool ReadFogChunk(const ChunkHeader &header, Stream &stream)
{
    FogSettings fog;
    const bool hasSettings = header.mVersion == kChunkVersion;
    if (hasSettings)
    {
        RecordFields fields(stream, true);
        TransferCommonPart(fields, fog);
        fields(fog.mCurveShape);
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
    RecordFields fields(stream, false);
    TransferCommonPart(fields, settings);
    fields(settings.mCurveShape);
    EndChunk(stream);
}

void StartFog()
{
    SetChunkReader(kChunkType, ReadFogChunk);
}
}
