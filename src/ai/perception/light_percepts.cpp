#include "ai/perception/light_percepts.h"

#include "ai/perception/stimuli.h"
#include "core/streams/record_fields.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr u32 kVersion = 1;

static u32 sLastSerial = 0;

void TransferFields(RecordFields &fields, const LightPercept &percept)
{
    const u32 version = fields.Value(kVersion);
    fields(percept.mSerial, percept.mEntity, percept.mClass, percept.mOrigin, percept.mKind, percept.mAge);
    fields(percept.mExtra, percept.mPosition, percept.mDirection, percept.mDistance, percept.mStimulusSerial);
    fields.Unused(version >= kVersion ? 4 : 0);
    sLastSerial = std::max(sLastSerial, percept.mSerial);
}

// Common to all senses

LightPercept *LightSense::FindPercept(EntityId entity)
{
    LightPercept *end = mPercepts.GetData() + mPercepts.GetCount();
    LightPercept *found =
        std::find_if(mPercepts.GetData(), end, [entity](const LightPercept &known) { return known.mEntity == entity; });
    return found != end ? found : nullptr;
}

void LightSense::TransferPercepts(RecordFields &fields, bool isOnePerEntity) const
{
    constexpr u32 kLeast = 60; // bytes
    const u32 count = fields.Count(mPercepts.GetCount(), kLeast);
    for (u32 i = 0; i < count && !fields.HasFailed(); ++i)
    {
        const LightPercept percept = fields.Value(fields.IsReading() ? LightPercept() : mPercepts[i]);
        if (fields.IsReading() && !(isOnePerEntity && fields.Edit(*this).FindPercept(percept.mEntity)))
        {
            fields.Edit(mPercepts).GrowAndAppend(percept);
        }
    }
}

/// Returns false if no percepts follow. Newer versions aren't read.
static bool TransferGains(RecordFields &fields, const f32 &gain, const f32 &scale)
{
    const u32 version = fields.Value(kVersion);
    fields.If(version == kVersion, gain);
    fields.If(version <= kVersion, scale);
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

void StimulusListener::TransferFields(RecordFields &fields) const
{
    if (TransferGains(fields, mGain, mGainScale))
    {
        TransferPercepts(fields, false);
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

void PerceptTableLite::TransferFields(RecordFields &fields) const
{
    if (TransferGains(fields, mGain, mGainScale))
    {
        TransferPercepts(fields, true);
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

void SightFrustum::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(kVersion);
    fields.If(version == 0, mRange);
    if (version == kVersion)
    {
        fields(mGain, mSideTangent, mDownTangent, mUpTangent, mRange);
        TransferPercepts(fields, true);
    }
}
}
