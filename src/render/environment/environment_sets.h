#pragma once

// What places in a level do to the picture and the sound of whoever is there: fog, weather, exposure, a mixer state, an
// effect. The entity that has them: entity/classes/volumes/effect_volume.h; environment_zones.h blends them.

#include "core/containers/dynamic_array.h"
#include "physics/collision/volume_shapes.h"
#include "render/core/view.h"
#include "render/screen/fog.h"

namespace Kovra
{
/// One thing that a place changes.
class EnvironmentParameterSet
{
public:
    // Stored numbers.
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
    /// False for data of another version.
    [[nodiscard]] bool Read(Stream &stream);
    void Write(Stream &stream) const;

    /// In each frame, from the weakest zone to the strongest. weight: 0 to 1. The fog is gCurrentFog.
    virtual void Apply(f32 weight, ViewTuningBlock &tuning) const = 0;

    u32 mFlags = 0; // only stored

protected:
    explicit EnvironmentParameterSet(Kind kind) : mKind(kind) {}

private:
    /// Whether a version of the whole record stands before that of the common part.
    bool HasOwnVersion() const { return mKind != ClearWeather; }
    virtual bool ReadContent(Stream &) { return true; }
    virtual void WriteContent(Stream &) const {}

    Kind mKind;
};

/// Brings a weather, as strong as the zone is.
class WeatherPresetSet final : public EnvironmentParameterSet
{
public:
    WeatherPresetSet() : EnvironmentParameterSet(Weather) {}
    void Apply(f32 weight, ViewTuningBlock &tuning) const override;

    NameHash mPreset = 0; // 0: none

private:
    bool ReadContent(Stream &stream) override;
    void WriteContent(Stream &stream) const override;
};

/// Keeps the weather out.
class ClearWeatherSet final : public EnvironmentParameterSet
{
public:
    ClearWeatherSet() : EnvironmentParameterSet(ClearWeather) {}
    void Apply(f32 weight, ViewTuningBlock &tuning) const override;
};

/// Shows a particle effect of the level only to who is there.
class EffectSwitchSet final : public EnvironmentParameterSet
{
public:
    EffectSwitchSet() : EnvironmentParameterSet(EffectSwitch) {}
    void Apply(f32 weight, ViewTuningBlock &tuning) const override;

    EntityId mEffect = kNoEntity;

private:
    bool ReadContent(Stream &stream) override;
    void WriteContent(Stream &stream) const override;
};

class MixerPresetSet final : public EnvironmentParameterSet
{
public:
    MixerPresetSet() : EnvironmentParameterSet(MixerPreset) {}
    void Apply(f32 weight, ViewTuningBlock &tuning) const override;

    NameHash mPreset = 0;
    f32 mLevel = 0; // with 0 it stays silent

private:
    bool ReadContent(Stream &stream) override;
    void WriteContent(Stream &stream) const override;
};

class FogSet final : public EnvironmentParameterSet
{
public:
    FogSet() : EnvironmentParameterSet(Fog) {}
    void Apply(f32 weight, ViewTuningBlock &tuning) const override;

    FogSettings mFog;

private:
    bool ReadContent(Stream &stream) override { return ReadFogSettings(mFog, stream); }
    void WriteContent(Stream &stream) const override { WriteFogSettings(mFog, stream); }
};

/// Exposure and bloom.
class ViewTuningSet final : public EnvironmentParameterSet
{
public:
    ViewTuningSet() : EnvironmentParameterSet(ViewTuning) {}
    void Apply(f32 weight, ViewTuningBlock &tuning) const override;

    ViewTuningBlock mTuning; // the metered part of the picture isn't stored and doesn't count

private:
    bool ReadContent(Stream &stream) override;
    void WriteContent(Stream &stream) const override;
};

/// Moves the first towards the second: all of the way for 1.
void BlendViewTuning(ViewTuningBlock &tuning, const ViewTuningBlock &other, f32 t);

/// Null for a kind that nobody knows, and without memory.
[[nodiscard]] EnvironmentParameterSet *CreateEnvironmentParameterSet(u32 kind);

/// What a place has.
struct EnvironmentEffectSet
{
    EnvironmentEffectSet() = default;
    ~EnvironmentEffectSet() { ClearEnvironmentParameterSets(); }
    EnvironmentEffectSet(const EnvironmentEffectSet &) = delete;
    EnvironmentEffectSet &operator=(const EnvironmentEffectSet &) = delete;

    /// Takes it over; null is fine.
    void AddEnvironmentParameterSet(EnvironmentParameterSet *set);
    void ClearEnvironmentParameterSets();
    bool ReadEnvironmentParameterSets(Stream &stream);
    void Write(Stream &stream) const;

    f32 mFadeInTime = 0; // seconds; 0: at once
    f32 mFadeOutTime = 0;
    i32 mPriority = 5;                             // the higher one hides the lower ones
    DynamicArray<EnvironmentParameterSet *> mSets; // some may be null
    VolumeShapeSet mFullVolume;
    VolumeShapeSet mBlendVolume; // in which it grows: along a box's z axis, towards the middle of round shapes
};

/// How strong the blend volume wants it at a place: 0 to 1.
f32 GetVolumeBlendWeight(const VolumeShapeSet &volume, const Vector3 &place);
}
