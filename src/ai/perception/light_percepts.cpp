#include "ai/perception/light_percepts.h"

#include "ai/perception/stimuli.h"
#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr u32 kVersion = 1;

static u32 sLastSerial = 0;

LightPercept ReadLightPercept(Stream &stream)
{
    LightPercept percept;
    const u32 version = ReadStreamU32(stream);
    percept.mSerial = ReadStreamU32(stream);
    percept.mEntity = ReadStreamU32(stream);
    percept.mClass = ReadStreamU32(stream);
    percept.mOrigin = PerceptionOrigin(ReadStreamI32(stream));
    percept.mKind = ReadStreamU32(stream);
    percept.mAge = ReadStreamFiniteF32(stream);
    percept.mExtra = ReadStreamU32(stream);
    percept.mPosition = ReadVector3(stream);
    percept.mDirection = ReadVector3(stream);
    percept.mDistance = ReadStreamFiniteF32(stream);
    percept.mStimulusSerial = ReadStreamU32(stream);
    if (version >= kVersion)
    {
        ReadStreamU32(stream);
    }
    sLastSerial = std::max(sLastSerial, percept.mSerial);
    return percept;
}

void WriteLightPercept(const LightPercept &percept, Stream &stream)
{
    WriteStreamU32(stream, kVersion);
    WriteStreamU32(stream, percept.mSerial);
    WriteStreamU32(stream, percept.mEntity);
    WriteStreamU32(stream, percept.mClass);
    WriteStreamI32(stream, i32(percept.mOrigin));
    WriteStreamU32(stream, percept.mKind);
    WriteStreamF32(stream, percept.mAge);
    WriteStreamU32(stream, percept.mExtra);
    WriteStreamVector3(stream, percept.mPosition);
    WriteStreamVector3(stream, percept.mDirection);
    WriteStreamF32(stream, percept.mDistance);
    WriteStreamU32(stream, percept.mStimulusSerial);
    WriteStreamU32(stream, 0);
}

// Common to all senses

LightPercept *LightSense::FindPercept(EntityId entity)
{
    LightPercept *end = mPercepts.GetData() + mPercepts.GetCount();
    LightPercept *found =
        std::find_if(mPercepts.GetData(), end, [entity](const LightPercept &known) { return known.mEntity == entity; });
    return found != end ? found : nullptr;
}

void LightSense::SavePercepts(Stream &stream) const
{
    WriteStreamU32(stream, mPercepts.GetCount());
    for (const LightPercept &percept : mPercepts)
    {
        WriteLightPercept(percept, stream);
    }
}

void LightSense::LoadPercepts(Stream &stream, bool isOnePerEntity)
{
    constexpr u32 kLeast = 60; // bytes
    const u32 count = ReadStreamCount(stream, kLeast);
    for (u32 i = 0; i < count && !stream.HasFailed(); ++i)
    {
        const LightPercept percept = ReadLightPercept(stream);
        if (!isOnePerEntity || !FindPercept(percept.mEntity))
        {
            mPercepts.GrowAndAppend(percept);
        }
    }
}

static void SaveGains(Stream &stream, f32 gain, f32 scale)
{
    WriteStreamU32(stream, kVersion);
    WriteStreamF32(stream, gain);
    WriteStreamF32(stream, scale);
}

/// Returns false if no percepts follow.
static bool LoadGains(Stream &stream, f32 &outGain, f32 &outScale)
{
    const u32 version = ReadStreamU32(stream);
    if (version == kVersion)
    {
        outGain = ReadStreamFiniteF32(stream);
    }
    if (version <= kVersion)
    {
        outScale = ReadStreamFiniteF32(stream);
    }
    return version == kVersion;
}

// Noises

bool StimulusListener::IsOutOfHearing(const StimulusRecord &stimulus) const
{
    const f32 range = stimulus.mValue * mGain * mGainScale;
    const Vector3 way = stimulus.mPosition - mEye;
    return Dot3(way, way) > range * range;
}

void StimulusListener::Update()
{
    mPercepts.TruncateArray(0);
    const DynamicArray<StimulusRecord> &stimuli = GetStimuli();
    for (u32 i = stimuli.GetCount(); i > 0 && mGain * mGainScale != 0; --i)
    {
        const StimulusRecord &stimulus = stimuli[i - 1];
        if (IsOutOfHearing(stimulus))
        {
            continue;
        }
        LightPercept percept{.mSerial = ++sLastSerial,
                             .mEntity = stimulus.mSource,
                             .mClass = stimulus.mSourceClass,
                             .mOrigin = PerceptionOrigin::Heard,
                             .mKind = stimulus.mKind,
                             .mPosition = stimulus.mPosition,
                             .mDirection = stimulus.mPosition - mEye,
                             .mStimulusSerial = stimulus.mSerial};
        percept.mDistance = NormaliseVector3(percept.mDirection);
        mPercepts.GrowAndAppend(percept);
    }
}

void StimulusListener::Save(Stream &stream) const
{
    SaveGains(stream, mGain, mGainScale);
    SavePercepts(stream);
}

void StimulusListener::Load(Stream &stream)
{
    if (LoadGains(stream, mGain, mGainScale))
    {
        LoadPercepts(stream, false);
    }
}

// Reported contacts

void PerceptTableLite::Update(f32 step)
{
    constexpr f32 kForgets = 2; // seconds
    for (u32 i = mPercepts.GetCount(); i > 0; --i)
    {
        mPercepts[i - 1].mAge += step;
        if (mPercepts[i - 1].mAge >= kForgets)
        {
            mPercepts.RemoveArrayElements(i - 1);
        }
    }
}

void PerceptTableLite::Consider(const LightPercept &percept)
{
    if (mGain * mGainScale == 0)
    {
        return;
    }
    LightPercept *known = FindPercept(percept.mEntity);
    LightPercept record = percept;
    record.mSerial = known ? known->mSerial : ++sLastSerial;
    record.mClass = known ? known->mClass : percept.mClass;
    record.mOrigin = PerceptionOrigin::Touched;
    record.mAge = 0;
    known ? void(*known = record) : void(mPercepts.GrowAndAppend(record));
}

void PerceptTableLite::Save(Stream &stream) const
{
    SaveGains(stream, mGain, mGainScale);
    SavePercepts(stream);
}

void PerceptTableLite::Load(Stream &stream)
{
    if (LoadGains(stream, mGain, mGainScale))
    {
        LoadPercepts(stream, true);
    }
}

// Field of view

bool SightFrustum::IsInsideFrustum(const Vector3 &direction) const
{
    const f32 height =
        direction.y < 0 ? -direction.y - mDownTangent * direction.z : direction.y - mUpTangent * direction.z;
    return direction.z >= 0 && std::fabs(direction.x) <= mSideTangent * direction.z && height <= 0;
}

bool SightFrustum::IsOutsideView(const Vector3 &direction) const
{
    return !IsInsideFrustum(ToLocal(MatrixFromDirection(mLook), direction));
}

void SightFrustum::Save(Stream &stream) const
{
    WriteStreamU32(stream, kVersion);
    for (const f32 value : {mGain, mSideTangent, mDownTangent, mUpTangent, mRange})
    {
        WriteStreamF32(stream, value);
    }
    SavePercepts(stream);
}

void SightFrustum::Load(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    if (version == 0)
    {
        mRange = ReadStreamFiniteF32(stream);
    }
    else if (version == kVersion)
    {
        for (f32 *value : {&mGain, &mSideTangent, &mDownTangent, &mUpTangent, &mRange})
        {
            *value = ReadStreamFiniteF32(stream);
        }
        LoadPercepts(stream, true);
    }
}
}
