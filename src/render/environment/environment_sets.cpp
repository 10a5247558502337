#include "render/environment/environment_sets.h"

#include "audio/mixer/mixer_states.h"
#include "core/streams/record_fields.h"
#include "entity/classes/effects/pfx_effect.h"
#include "render/environment/weather.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr u32 kNewestVersion = 1;

void EnvironmentParameterSet::TransferFields(RecordFields &fields) const
{
    if (HasOwnVersion())
    {
        fields.Version(kNewestVersion);
    }
    fields.Version(kNewestVersion);
    fields.Expect(mKind);
    fields(mFlags);
    TransferContent(fields);
}

// Weather

void WeatherPresetSet::Apply(const ZoneWeight &weight, ViewTuningBlock &) const
{
    SelectWeather(mPreset);
    SetWeatherIntensity(mPreset ? weight.mShare : 0);
}

void WeatherPresetSet::TransferContent(RecordFields &fields) const
{
    fields(mPreset);
}

void ClearWeatherSet::Apply(const ZoneWeight &weight, ViewTuningBlock &) const
{
    constexpr f32 kLeast = 0.001f; // less comes from rounding
    if (weight.mShare > 0)
    {
        SetWeatherIntensity(weight.mRest > kLeast ? weight.mRest : 0);
    }
}

// Effects and sounds

namespace
{
struct ZoneSwitch
{
    void (*mSwitch)(u32 what, f32 level);
    u32 mWhat;
    f32 mLevel;
};
}

static DynamicArray<ZoneSwitch> sSwitches; // of this frame

static void RequestSwitch(void (*change)(u32 what, f32 level), u32 what, f32 level)
{
    for (ZoneSwitch &other : sSwitches)
    {
        if (other.mSwitch == change && other.mWhat == what)
        {
            other.mLevel = std::max(other.mLevel, level);
            return;
        }
    }
    sSwitches.GrowAndAppend({change, what, level});
}

void ApplyZoneSwitches()
{
    for (const ZoneSwitch &change : sSwitches)
    {
        change.mSwitch(change.mWhat, change.mLevel);
    }
    sSwitches.TruncateArray(0);
}

void EffectSwitchSet::Apply(const ZoneWeight &weight, ViewTuningBlock &) const
{
    RequestSwitch([](u32 effect, f32 level) { SwitchPfxEffect(effect, level > 0); }, mEffect, weight.mShare);
}

void EffectSwitchSet::TransferContent(RecordFields &fields) const
{
    fields(mEffect);
}

void MixerPresetSet::Apply(const ZoneWeight &weight, ViewTuningBlock &) const
{
    if (mPreset)
    {
        RequestSwitch([](u32 state, f32 level) { SetMixerStateLevel(level, state); }, mPreset, mLevel * weight.mShare);
    }
}

void MixerPresetSet::TransferContent(RecordFields &fields) const
{
    fields.Version(kNewestVersion);
    fields(mPreset, mLevel);
}

// The picture

void FogSet::Apply(const ZoneWeight &weight, ViewTuningBlock &) const
{
    LerpFogSettings(gCurrentFog, mFog, weight.mBlend);
}

void FogSet::TransferContent(RecordFields &fields) const
{
    fields(mFog);
}

void ViewTuningSet::Apply(const ZoneWeight &weight, ViewTuningBlock &tuning) const
{
    BlendViewTuning(tuning, mTuning, weight.mBlend);
}

void ViewTuningSet::TransferContent(RecordFields &fields) const
{
    constexpr u32 kMostPasses = 16;
    fields(mTuning.mKeyValue, mTuning.mWhitePoint, mTuning.mBlackLevel, mTuning.mDynamicExposure);
    fields(mTuning.mAdaptationRate, mTuning.mMinLuminance, mTuning.mMaxLuminance, mTuning.mFixedLuminance);
    fields(mTuning.mBloomEnabled, mTuning.mBloomParam0, mTuning.mBloomIntensity, mTuning.mBloomParam2);
    fields(mTuning.mBloomPasses, mTuning.mBloomParam1);
    fields.Set(mTuning.mBloomPasses, std::min(mTuning.mBloomPasses, kMostPasses));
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

void EnvironmentEffectSet::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Version(2);
    fields(mFadeInTime, mFadeOutTime, mPriority);
    if (fields.IsReading())
    {
        fields.Edit(*this).ClearEnvironmentParameterSets();
    }
    fields.List(mSets,
                [&](EnvironmentParameterSet *const &set)
                {
                    const u32 kind = fields.Value(set ? u32(set->GetKind()) : 0u);
                    if (fields.IsReading())
                    {
                        fields.Edit(set) = CreateEnvironmentParameterSet(kind);
                    }
                    if (set)
                    {
                        fields(*set);
                    }
                });
    fields.Unused(version == 1 ? 4 : 0);
    fields.If(version > 1, mBlendVolume);
    fields(mFullVolume);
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
