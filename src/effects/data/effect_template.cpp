#include "effects/data/effect_template.h"

#include "effects/data/particle_template.h"
#include "effects/data/template_chunk.h"

namespace Kovra
{
static constexpr u32 kOldVersion = 19;
static constexpr u32 kNewestVersion = 20;
static constexpr u32 kLeastElementSize = 70;
static constexpr u32 kRuntimeFlag = 0x20; // of the program that made the data

static void ReadElement(EffectElement &element, Stream &stream)
{
    element.mTemplate = ReadStreamU32(stream);
    for (u32 axis = 0; axis < 3; ++axis)
    {
        element.mOffset[axis] = ReadStreamFiniteF32(stream);
    }
    for (auto &row : element.mOrientation.m)
    {
        for (f32 &value : row)
        {
            value = ReadStreamFiniteF32(stream);
        }
    }
    element.mStartTime = ReadStreamFiniteF32(stream);
    ReadSpawnShape(element.mShape, stream);
    element.mUnused = ReadStreamU32(stream);
    element.mParent = ReadStreamValue<i8>(stream);
    element.mIsTrail = ReadStreamBool(stream);
}

static void ReadElements(EffectTemplate &effect, Stream &stream)
{
    const u32 count = ReadStreamCount(stream, kLeastElementSize);
    if (!effect.mElements.ReserveArray(count))
    {
        return stream.Fail("no memory for the parts of an effect");
    }
    for (u32 i = 0; i < count && !stream.HasFailed(); ++i)
    {
        EffectElement element;
        ReadElement(element, stream);
        effect.mElements.AppendToArray(element);
    }
}

bool ReadEffectTemplate(EffectTemplate &effect, Stream &stream, u32 version)
{
    if (version != kOldVersion && version != kNewestVersion)
    {
        return false;
    }
    ReadFiniteCurve(effect.mLightColourTrack, stream);
    ReadFiniteCurve(effect.mLightIntensityCurve, stream);
    effect.mLightElement = ReadStreamI32(stream);
    effect.mLightRadius = ReadStreamFiniteF32(stream);
    effect.mLightFalloffStart = ReadStreamFiniteF32(stream);
    effect.mLightFadeStart = ReadStreamFiniteF32(stream);
    effect.mLightFadeLength = ReadStreamFiniteF32(stream);
    ReadElements(effect, stream);
    effect.mPassDuration = ReadStreamFiniteF32(stream);
    effect.mFlags = ReadStreamU32(stream) & ~kRuntimeFlag;
    SkipStreamBytes(stream, ReadStreamCount(stream, 8) * 8);
    effect.mSound = ReadStreamU32(stream);
    if (version == kNewestVersion)
    {
        effect.mProbeScale = ReadStreamFiniteF32(stream);
    }
    else
    {
        const f32 carried = TakeCarriedProbeScale();
        effect.mProbeScale = carried > 0 ? carried : 0;
    }
    return !stream.HasFailed();
}

static void WriteElement(const EffectElement &element, Stream &file)
{
    WriteStreamU32(file, element.mTemplate);
    WriteStreamVector3(file, element.mOffset);
    WriteStreamBytes(file, sizeof(element.mOrientation), &element.mOrientation);
    WriteStreamF32(file, element.mStartTime);
    WriteSpawnShape(element.mShape, file);
    WriteStreamU32(file, element.mUnused);
    WriteStreamU8(file, u8(element.mParent));
    WriteStreamBool(file, element.mIsTrail);
}

void WriteEffectTemplate(Stream &file, const char *name, const EffectTemplate &effect)
{
    BeginTemplateChunk(file, "FXET", kNewestVersion, name);
    WriteSampledCurve(effect.mLightColourTrack, file);
    WriteSampledCurve(effect.mLightIntensityCurve, file);
    WriteStreamI32(file, effect.mLightElement);
    WriteStreamF32(file, effect.mLightRadius);
    WriteStreamF32(file, effect.mLightFalloffStart);
    WriteStreamF32(file, effect.mLightFadeStart);
    WriteStreamF32(file, effect.mLightFadeLength);
    WriteStreamU32(file, effect.mElements.GetCount());
    for (const EffectElement &element : effect.mElements)
    {
        WriteElement(element, file);
    }
    WriteStreamF32(file, effect.mPassDuration);
    WriteStreamU32(file, effect.mFlags);
    WriteStreamU32(file, 0);
    WriteStreamU32(file, effect.mSound);
    WriteStreamF32(file, effect.mProbeScale);
    EndChunk(file);
}
}
