#pragma once

// Settings that zones of a level apply to picture and sound while the camera is inside: fog, weather, exposure, a mixer
// state, an effect. The zone's entity is in entity/classes/volumes/effect_volume.h; environment_zones.h blends the
// settings.

#include "core/containers/dynamic_array.h"
#include "physics/collision/volume_shapes.h"
#include "render/core/view.h"
#include "render/screen/fog.h"

namespace Kovra
{
class RecordFields;

/// 0 to 1.
struct ZoneWeight
{
    f32 mShare = 0; // what stronger zones leave it
    f32 mBlend = 0; // how far a setting replaces that of weaker zones: in the end each has its share
    f32 mRest = 1;  // what all zones with such a setting leave over
};

/// One setting of a zone.
class EnvironmentParameterSet
{
public:
    // Data files hold these numbers.
    enum Kind : u32
    {
        Weather = 0xB341AEDD,
        ClearWeather = 0xE4FC33CE,
        EffectSwitch = 0xA27104AB,
        MixerPreset = 0xC9BB4ED6,
        Fog = 0xABAB24E5,
        ViewTuning = 0x85E30304,
    };

    virtual ~EnvironmentParameterSet() = default;
    EnvironmentParameterSet &operator=(const EnvironmentParameterSet &) = delete;

    Kind GetKind() const { return mKind; }
    void TransferFields(RecordFields &fields) const;

    /// Called in each frame, from the weakest zone to the strongest. Fog settings change gCurrentFog.
    virtual void Apply(const ZoneWeight &weight, ViewTuningBlock &tuning) const = 0;

    u32 mFlags = 0; // only stored

protected:
    explicit EnvironmentParameterSet(Kind kind) : mKind(kind) {}

private:
    /// Returns true if a version of the whole record precedes that of the common part.
    bool HasOwnVersion() const { return mKind != ClearWeather; }
    virtual void TransferContent(RecordFields &) const {}

    Kind mKind;
};

/// Selects a weather preset, with the zone's share as its intensity.
class WeatherPresetSet final : public EnvironmentParameterSet
{
public:
    WeatherPresetSet() : EnvironmentParameterSet(Weather) {}
    void Apply(const ZoneWeight &weight, ViewTuningBlock &tuning) const override;

    NameHash mPreset = 0; // 0: none

private:
    void TransferContent(RecordFields &fields) const override;
};

/// Keeps the weather out.
class ClearWeatherSet final : public EnvironmentParameterSet
{
public:
    ClearWeatherSet() : EnvironmentParameterSet(ClearWeather) {}
    void Apply(const ZoneWeight &weight, ViewTuningBlock &tuning) const override;
};

/// Shows a particle effect of the level only while the camera is in the zone.
class EffectSwitchSet final : public EnvironmentParameterSet
{
public:
    EffectSwitchSet() : EnvironmentParameterSet(EffectSwitch) {}
    void Apply(const ZoneWeight &weight, ViewTuningBlock &tuning) const override;

    EntityId mEffect = kNoEntity;

private:
    void TransferContent(RecordFields &fields) const override;
};

class MixerPresetSet final : public EnvironmentParameterSet
{
public:
    MixerPresetSet() : EnvironmentParameterSet(MixerPreset) {}
    void Apply(const ZoneWeight &weight, ViewTuningBlock &tuning) const override;

    NameHash mPreset = 0;
    f32 mLevel = 0; // with 0 it stays silent

private:
    void TransferContent(RecordFields &fields) const override;
};

class FogSet final : public EnvironmentParameterSet
{
public:
    FogSet() : EnvironmentParameterSet(Fog) {}
    void Apply(const ZoneWeight &weight, ViewTuningBlock &tuning) const override;

    FogSettings mFog;

private:
    void TransferContent(RecordFields &fields) const override;
};

/// Exposure and bloom.
class ViewTuningSet final : public EnvironmentParameterSet
{
public:
    ViewTuningSet() : EnvironmentParameterSet(ViewTuning) {}
    void Apply(const ZoneWeight &weight, ViewTuningBlock &tuning) const override;

    ViewTuningBlock mTuning; // the metered part of the picture isn't stored and doesn't count

private:
    void TransferContent(RecordFields &fields) const override;
};

/// Call it after all sets of a frame. Switches their effects and mixer states, those that several zones share by the
/// highest level, so that they don't begin anew.
void ApplyZoneSwitches();

/// Blends `tuning` towards `other`; t = 1 makes them equal.
void BlendViewTuning(ViewTuningBlock &tuning, const ViewTuningBlock &other, f32 t);

/// Returns null for an unknown kind and if out of memory.
[[nodiscard]] EnvironmentParameterSet *CreateEnvironmentParameterSet(u32 kind);

/// All settings of a zone.
struct EnvironmentEffectSet
{
    EnvironmentEffectSet() = default;
    ~EnvironmentEffectSet() { ClearEnvironmentParameterSets(); }
    EnvironmentEffectSet(const EnvironmentEffectSet &) = delete;
    EnvironmentEffectSet &operator=(const EnvironmentEffectSet &) = delete;

    /// Takes ownership. Accepts null.
    void AddEnvironmentParameterSet(EnvironmentParameterSet *set);
    void ClearEnvironmentParameterSets();
    void TransferFields(RecordFields &fields) const;

    f32 mFadeInTime = 0; // seconds; 0: at once
    f32 mFadeOutTime = 0;
    i32 mPriority = 5;                             // higher ones override lower ones
    DynamicArray<EnvironmentParameterSet *> mSets; // some may be null
    VolumeShapeSet mFullVolume;
    VolumeShapeSet mBlendVolume; // in which the weight grows: along a box's z axis, towards the middle of round shapes
};

/// Returns the weight at a position in the blend volume: 0 to 1.
f32 GetVolumeBlendWeight(const VolumeShapeSet &volume, const Vector3 &place);
}
