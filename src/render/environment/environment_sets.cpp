#include "render/environment/environment_sets.h"

#include "audio/mixer/mixer_states.h"
#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "entity/classes/effects/pfx_effect.h"
#include "render/environment/weather.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr u32 kNewestVersion = 1;

static bool ReadVersion(Stream &stream)
{
    return ReadStreamU32(stream) <= kNewestVersion;
}

bool EnvironmentParameterSet::Read(Stream &stream)
{
    if ((HasOwnVersion() && !ReadVersion(stream)) || !ReadVersion(stream) || ReadStreamU32(stream) != mKind)
    {
        return false;
    }
    mFlags = ReadStreamU32(stream);
    return ReadContent(stream) && !stream.HasFailed();
}

void EnvironmentParameterSet::Write(Stream &stream) const
{
    if (HasOwnVersion())
    {
        WriteStreamU32(stream, kNewestVersion);
    }
    WriteStreamU32(stream, kNewestVersion);
    WriteStreamU32(stream, mKind);
    WriteStreamU32(stream, mFlags);
    WriteContent(stream);
}

// Weather

void WeatherPresetSet::Apply(f32 weight, ViewTuningBlock &) const
{
    SelectWeather(mPreset);
    SetWeatherIntensity(mPreset ? weight : 0);
}

bool WeatherPresetSet::ReadContent(Stream &stream)
{
    mPreset = ReadStreamU32(stream);
    return true;
}

void WeatherPresetSet::WriteContent(Stream &stream) const
{
    WriteStreamU32(stream, mPreset);
}

void ClearWeatherSet::Apply(f32 weight, ViewTuningBlock &) const
{
    if (weight > 0)
    {
        SetWeatherIntensity(1 - weight);
    }
}

// Effects and sounds

void EffectSwitchSet::Apply(f32 weight, ViewTuningBlock &) const
{
    SwitchPfxEffect(mEffect, weight > 0);
}

bool EffectSwitchSet::ReadContent(Stream &stream)
{
    mEffect = ReadStreamU32(stream);
    return true;
}

void EffectSwitchSet::WriteContent(Stream &stream) const
{
    WriteStreamU32(stream, mEffect);
}

void MixerPresetSet::Apply(f32 weight, ViewTuningBlock &) const
{
    if (mPreset)
    {
        SetMixerStateActive(mLevel * weight > 0, mPreset);
    }
}

bool MixerPresetSet::ReadContent(Stream &stream)
{
    if (!ReadVersion(stream))
    {
        return false;
    }
    mPreset = ReadStreamU32(stream);
    mLevel = ReadStreamFiniteF32(stream);
    return true;
}

void MixerPresetSet::WriteContent(Stream &stream) const
{
    WriteStreamU32(stream, kNewestVersion);
    WriteStreamU32(stream, mPreset);
    WriteStreamF32(stream, mLevel);
}

// The picture

void FogSet::Apply(f32 weight, ViewTuningBlock &) const
{
    LerpFogSettings(gCurrentFog, mFog, weight);
}

void ViewTuningSet::Apply(f32 weight, ViewTuningBlock &tuning) const
{
    BlendViewTuning(tuning, mTuning, weight);
}

/// The order of the stored values, with how they are stored.
template <class Tuning, class VisitNumber, class VisitSwitch>
static void VisitTuning(Tuning &tuning, VisitNumber &&number, VisitSwitch &&flag)
{
    number(tuning.mKeyValue);
    number(tuning.mWhitePoint);
    number(tuning.mBlackLevel);
    flag(tuning.mDynamicExposure);
    number(tuning.mAdaptationRate);
    number(tuning.mMinLuminance);
    number(tuning.mMaxLuminance);
    number(tuning.mFixedLuminance);
    flag(tuning.mBloomEnabled);
    number(tuning.mBloomParam0);
    number(tuning.mBloomIntensity);
    number(tuning.mBloomParam2);
}

bool ViewTuningSet::ReadContent(Stream &stream)
{
    constexpr u32 kMostPasses = 16;
    VisitTuning(
        mTuning,
        [&](f32 &value) { value = ReadStreamFiniteF32(stream); },
        [&](bool &value) { value = ReadStreamBool(stream); });
    mTuning.mBloomPasses = std::min(ReadStreamU32(stream), kMostPasses);
    mTuning.mBloomParam1 = ReadStreamFiniteF32(stream);
    return true;
}

void ViewTuningSet::WriteContent(Stream &stream) const
{
    VisitTuning(
        mTuning,
        [&](f32 value) { WriteStreamF32(stream, value); },
        [&](bool value) { WriteStreamBool(stream, value); });
    WriteStreamU32(stream, mTuning.mBloomPasses);
    WriteStreamF32(stream, mTuning.mBloomParam1);
}

/// Values that count only while a switch is on: they come from nothing and go to nothing where one side has it off.
static void BlendSwitched(f32 &value, f32 other, bool isOn, bool isOtherOn, f32 t)
{
    value = BlendValue(isOn ? value : 0, isOtherOn ? other : 0, t);
}

void BlendViewTuning(ViewTuningBlock &tuning, const ViewTuningBlock &other, f32 t)
{
    t = ClampToUnit(t);
    if (t == 0)
    {
        return;
    }
    for (f32 ViewTuningBlock::*value :
         {&ViewTuningBlock::mKeyValue, &ViewTuningBlock::mWhitePoint, &ViewTuningBlock::mBlackLevel})
    {
        tuning.*value = BlendValue(tuning.*value, other.*value, t);
    }
    if (tuning.mDynamicExposure || other.mDynamicExposure)
    {
        for (f32 ViewTuningBlock::*value :
             {&ViewTuningBlock::mAdaptationRate, &ViewTuningBlock::mMinLuminance, &ViewTuningBlock::mMaxLuminance})
        {
            BlendSwitched(tuning.*value, other.*value, tuning.mDynamicExposure, other.mDynamicExposure, t);
        }
        tuning.mDynamicExposure = true;
    }
    else
    {
        tuning.mFixedLuminance = BlendValue(tuning.mFixedLuminance, other.mFixedLuminance, t);
    }
    BlendSwitched(tuning.mBloomIntensity, other.mBloomIntensity, tuning.mBloomEnabled, other.mBloomEnabled, t);
    if (other.mBloomEnabled)
    {
        tuning.mBloomEnabled = true;
        tuning.mBloomParam0 = other.mBloomParam0;
        tuning.mBloomParam1 = other.mBloomParam1;
        tuning.mBloomParam2 = other.mBloomParam2;
        tuning.mBloomPasses = other.mBloomPasses;
    }
}

// All that a place has

template <class Set>
static EnvironmentParameterSet *Create()
{
    return new (std::nothrow) Set;
}

EnvironmentParameterSet *CreateEnvironmentParameterSet(u32 kind)
{
    switch (kind)
    {
    case EnvironmentParameterSet::Weather:
        return Create<WeatherPresetSet>();
    case EnvironmentParameterSet::ClearWeather:
        return Create<ClearWeatherSet>();
    case EnvironmentParameterSet::EffectSwitch:
        return Create<EffectSwitchSet>();
    case EnvironmentParameterSet::MixerPreset:
        return Create<MixerPresetSet>();
    case EnvironmentParameterSet::Fog:
        return Create<FogSet>();
    case EnvironmentParameterSet::ViewTuning:
        return Create<ViewTuningSet>();
    default:
        return nullptr;
    }
}

void EnvironmentEffectSet::AddEnvironmentParameterSet(EnvironmentParameterSet *set)
{
    if (!mSets.GrowAndAppend(set))
    {
        delete set;
    }
}

void EnvironmentEffectSet::ClearEnvironmentParameterSets()
{
    for (const EnvironmentParameterSet *set : mSets)
    {
        delete set;
    }
    mSets.ClearBuffer();
}

bool EnvironmentEffectSet::ReadEnvironmentParameterSets(Stream &stream)
{
    constexpr u32 kNewestForm = 2;
    ClearEnvironmentParameterSets();
    const u32 version = ReadStreamU32(stream);
    if (version > kNewestForm)
    {
        return false;
    }
    mFadeInTime = ReadStreamFiniteF32(stream);
    mFadeOutTime = ReadStreamFiniteF32(stream);
    mPriority = static_cast<i32>(ReadStreamU32(stream));
    const u32 count = ReadStreamCount(stream, sizeof(u32));
    for (u32 i = 0; i < count && !stream.HasFailed(); ++i)
    {
        EnvironmentParameterSet *set = CreateEnvironmentParameterSet(ReadStreamU32(stream));
        AddEnvironmentParameterSet(set);
        if (set && !set->Read(stream))
        {
            return false;
        }
    }
    if (version == 1)
    {
        ReadStreamU32(stream);
    }
    else if (version > 1)
    {
        mBlendVolume.Read(stream);
    }
    mFullVolume.Read(stream);
    return !stream.HasFailed();
}

void EnvironmentEffectSet::Write(Stream &stream) const
{
    WriteStreamU32(stream, 2);
    WriteStreamF32(stream, mFadeInTime);
    WriteStreamF32(stream, mFadeOutTime);
    WriteStreamU32(stream, static_cast<u32>(mPriority));
    WriteStreamU32(stream, mSets.GetCount());
    for (const EnvironmentParameterSet *set : mSets)
    {
        WriteStreamU32(stream, set ? set->GetKind() : 0u);
        if (set)
        {
            set->Write(stream);
        }
    }
    mBlendVolume.Write(stream);
    mFullVolume.Write(stream);
}

/// Returns the place in the shape's own space.
static Vector3 GetOffset(const VolumeShape &shape, const Vector3 &place)
{
    return ToLocal(MatrixFromQuaternion(shape.GetOrientation()), place - shape.GetPosition());
}

static f32 GetBoxWeight(const VolumeBox &box, const Vector3 &place)
{
    const f32 half = box.GetBoxBounds().GetHalfExtents().z;
    return box.Contains(place) && half > 0 ? (GetOffset(box, place).z + half) / (2 * half) : 0;
}

/// distance: from the middle.
static f32 GetRoundWeight(f32 distance, f32 radius)
{
    return distance < radius ? 1 - distance * distance / (radius * radius) : 0;
}

f32 GetVolumeBlendWeight(const VolumeShapeSet &volume, const Vector3 &place)
{
    f32 most = 0;
    for (const VolumeShape *shape : volume.GetShapes())
    {
        f32 weight = 0;
        switch (shape ? shape->GetKind() : VolumeKind::None)
        {
        case VolumeKind::Box:
            weight = GetBoxWeight(static_cast<const VolumeBox &>(*shape), place);
            break;
        case VolumeKind::Sphere:
            weight = GetRoundWeight(Length3(place - shape->GetPosition()),
                                    static_cast<const VolumeSphere &>(*shape).GetRadius());
            break;
        case VolumeKind::Cylinder:
        {
            const auto &cylinder = static_cast<const VolumeCylinder &>(*shape);
            const Vector3 offset = GetOffset(cylinder, place);
            if (-offset.y < 0 || -offset.y > cylinder.GetHeight())
            {
                return 0; // levels rely on it: it ends the other shapes too
            }
            weight = GetRoundWeight(std::hypot(offset.x, offset.z), cylinder.GetRadius());
            break;
        }
        case VolumeKind::None:
            break;
        }
        most = weight <= 1 ? std::max(most, weight) : most;
    }
    return most;
}
}
