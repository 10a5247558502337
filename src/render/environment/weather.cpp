#include "render/environment/weather.h"

#include "core/streams/maths_io.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "effects/effects.h"
#include "render/core/passes.h"
#include "render/core/view.h"
#include "render/lights/shadow_cascades.h"
#include "resources/chunks/chunk_file.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
constexpr u32 kChunkType = ChunkCode("WTHR");
constexpr u32 kPresetVersion = 16; // the first with presets
constexpr u32 kWrittenVersion = 17;

struct WeatherState
{
    DynamicArray<WeatherPreset> mPresets;
    u32 mCurrent = 0;
    u32 mShown = 0; // the preset that the effects belong to
    EffectHandle mEffects[kMaxViews] = {};
    f32 mPhase = 0;
};
}

static WeatherState sWeather;

Span<const WeatherPreset> GetWeatherPresets()
{
    return sWeather.mPresets;
}

const WeatherPreset *GetCurrentWeather()
{
    return sWeather.mCurrent < sWeather.mPresets.GetCount() ? &sWeather.mPresets[sWeather.mCurrent] : nullptr;
}

f32 GetWeatherPhase()
{
    return sWeather.mPhase;
}

static void ReleaseWeatherEffects()
{
    for (EffectHandle &effect : sWeather.mEffects)
    {
        ReleaseEffect(effect);
    }
}

void ClearWeather()
{
    ReleaseWeatherEffects();
    SetSunShadowSettings({});
    sWeather = WeatherState();
}

void RestartWeather()
{
    ReleaseWeatherEffects();
    for (WeatherPreset &preset : sWeather.mPresets)
    {
        preset.mIntensity = preset.mFirstIntensity;
    }
    sWeather.mCurrent = sWeather.mShown = 0;
}

u32 SelectWeather(NameHash key)
{
    const auto *preset = std::ranges::find(sWeather.mPresets, key, &WeatherPreset::mKey);
    const auto place = static_cast<u32>(preset - sWeather.mPresets.begin());
    sWeather.mCurrent = preset != sWeather.mPresets.end() ? place : sWeather.mCurrent;
    return place;
}

void SetWeatherIntensity(f32 intensity)
{
    if (!sWeather.mPresets.IsEmpty())
    {
        sWeather.mPresets[sWeather.mCurrent].mIntensity = intensity;
    }
}

// Data

/// Reads a list and takes the number at a place, or the last one. An empty list leaves `value` unchanged.
static void ReadOneOf(Stream &stream, u32 place, f32 &value)
{
    const u32 count = ReadStreamCount(stream, sizeof(f32));
    for (u32 i = 0; i < count; ++i)
    {
        const f32 next = ReadStreamFiniteF32(stream);
        value = i <= place ? next : value;
    }
}

/// Old levels store more about the surroundings, but only the sun's shadows are still in use.
static SunShadowSettings ReadSurroundings(Stream &stream, u32 version)
{
    constexpr u32 kDistancePlace = 6;
    SunShadowSettings shadows;
    const auto isWithin = [version](u32 first, u32 last) { return version >= first && version <= last; };
    if (isWithin(0, 9))
    {
        constexpr u32 kEntrySize = 36;
        const u32 count = ReadStreamCount(stream, version >= 4 ? kEntrySize : 0);
        SkipStreamBytes(stream, 5 * sizeof(u32));
        SkipStreamBytes(stream, version >= 4 ? count * kEntrySize : 0);
    }
    SkipStreamBytes(stream, 7 * sizeof(u32));
    SkipStreamBytes(stream, isWithin(8, 16) ? 8 : 0);
    SkipStreamBytes(stream, 2 * sizeof(u32));
    SkipStreamBytes(stream, isWithin(11, 13) ? 12 : 0);
    if (isWithin(13, 16))
    {
        ReadOneOf(stream, 0, shadows.mStrength);
    }
    SkipStreamBytes(stream, isWithin(11, 13) ? 1 : 0);
    if (isWithin(12, 16))
    {
        ReadOneOf(stream, kDistancePlace, shadows.mDistance);
    }
    return shadows;
}

static void TransferFields(RecordFields &fields, const WeatherPreset &preset)
{
    fields(preset.mName, preset.mKey, preset.mValue0, preset.mValue1, preset.mValue2, preset.mValue3, preset.mValue4);
    fields(preset.mValue5, preset.mPhaseSpeed, preset.mValue7, preset.mValue8, preset.mIntensity, preset.mValue10);
    fields(preset.mEffect, preset.mEffectDrop);
}

static void ReadPreset(WeatherPreset &preset, Stream &stream)
{
    ReadRecord(stream, preset);
    preset.mFirstIntensity = preset.mIntensity;
    char texture[256];
    const bool hasTexture = ReadStreamString(stream, texture, sizeof(texture)) && texture[0] != '\0';
    preset.mTexture = hasTexture ? GetTextureIndex(HashNameNoExtension(texture)) : kNoTexture;
}

static WeatherPreset MakeDefaultPreset()
{
    WeatherPreset preset;
    preset.mName.AssignText("Default");
    preset.mKey = HashName("Default");
    return preset;
}

bool ReadWeatherChunk(const ChunkHeader &header, Stream &stream)
{
    constexpr u32 kLeastSize = 64; // of a preset
    ClearWeather();
    const SunShadowSettings shadows = ReadSurroundings(stream, header.mVersion);
    if (!stream.HasFailed())
    {
        SetSunShadowSettings(shadows);
    }
    if (header.mVersion < kPresetVersion)
    {
        return !stream.HasFailed();
    }
    DynamicArray<WeatherPreset> presets;
    const u32 count = ReadStreamCount(stream, kLeastSize);
    if (!presets.ReserveArray(std::max(count, 1u)))
    {
        return false;
    }
    for (u32 i = 0; i < count; ++i)
    {
        presets.AppendToArray(WeatherPreset());
        ReadPreset(presets[i], stream);
    }
    if (count == 0)
    {
        presets.AppendToArray(MakeDefaultPreset());
    }
    if (stream.HasFailed())
    {
        return false;
    }
    sWeather.mPresets = std::move(presets);
    return true;
}

void WriteWeatherChunk(Stream &file, Span<const WeatherPreset> presets)
{
    BeginChunk(file, kChunkType, kWrittenVersion, 0);
    for (u32 word = 0; word < 9; ++word)
    {
        WriteStreamU32(file, 0);
    }
    WriteStreamU32(file, presets.mCount);
    for (const WeatherPreset &preset : presets)
    {
        WriteRecord(file, preset);
        WriteStreamString(file, GetTextureName(preset.mTexture));
    }
    EndChunk(file);
}

void StartWeather()
{
    SetChunkReader(kChunkType, ReadWeatherChunk);
}

// Each frame

/// Goes along with the camera of a view.
static void UpdateWeatherEffect(const WeatherPreset &preset, u32 view)
{
    EffectHandle &effect = sWeather.mEffects[view];
    const Vector3 place = GetView(view).mPosition + kWorldDown * preset.mEffectDrop;
    const EffectState state = GetEffectState(effect);
    if (preset.mIntensity <= 0)
    {
        if (state == EffectState::Running)
        {
            StopEffect(effect, false);
        }
        return;
    }
    if (state == EffectState::Finished)
    {
        effect = SpawnEffectAt(place, kWorldUp, preset.mEffect, 1u << view | kEffectIsKept);
    }
    else if (state != EffectState::Running)
    {
        RestartEffect(effect);
    }
    SetEffectPosition(effect, place);
}

static void AdvanceWeatherPhase(const WeatherPreset &preset)
{
    // Compared only here: where zones overlap, each selects its own weather in every frame.
    if (std::exchange(sWeather.mShown, sWeather.mCurrent) != sWeather.mCurrent)
    {
        ReleaseWeatherEffects();
    }
    const f32 phase = sWeather.mPhase + preset.mPhaseSpeed * gFrameTimer.mScaledFrameTime;
    sWeather.mPhase = phase - std::floor(phase);
}

void UpdateWeather()
{
    const WeatherPreset *preset = GetCurrentWeather();
    if (!preset || !IsRenderFeatureOn(RenderFeature::Weather))
    {
        return;
    }
    AdvanceWeatherPhase(*preset);
    for (u32 view = 0; preset->mEffect && view < std::min(GetViewCount(), kMaxViews); ++view)
    {
        if (IsViewActive(view))
        {
            UpdateWeatherEffect(*preset, view);
        }
    }
}
}
