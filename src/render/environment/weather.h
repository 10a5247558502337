#pragma once

// What falls or drifts around the camera. A level has some kinds of weather in its "WTHR" chunk; one of them is chosen,
// and zones say how strong it is (environment_zones.h).
//
// Main thread.

#include "core/containers/dynamic_array.h"
#include "core/containers/dynamic_string.h"
#include "core/text/name_hash.h"
#include "resources/textures/texture_names.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

struct WeatherPreset
{
    DynamicString mName;
    NameHash mKey = 0; // HashName of the name
    i32 mTexture = kNoTexture;

    // What is only stored has a number.
    f32 mValue0 = 1;
    f32 mValue1 = 1;
    f32 mValue2 = 5;
    f32 mValue3 = 10;
    u32 mValue4 = 16;
    f32 mValue5 = 0.25f;
    f32 mPhaseSpeed = 2; // a second
    u32 mValue7 = 16;
    f32 mValue8 = 0.25f;
    f32 mIntensity = 0;      // 0 to 1, now
    f32 mFirstIntensity = 0; // as the level has it
    f32 mValue10 = 2;
    NameHash mEffect = 0; // that is shown around the camera
    f32 mEffectDrop = 2;  // metres below it
};

bool ReadWeatherChunk(const ChunkHeader &header, Stream &stream);
void WriteWeatherChunk(Stream &file, Span<const WeatherPreset> presets);

/// Start-up: enters the reader.
void StartWeather();
/// When a level goes, and before another one is read.
void ClearWeather();
/// When a level begins anew: as its data have it.
void RestartWeather();

Span<const WeatherPreset> GetWeatherPresets();
/// Null without any.
const WeatherPreset *GetCurrentWeather();
/// 0 to below 1, by the speed of the current one.
f32 GetWeatherPhase();
/// The number of the preset; that of all presets when none has this key, and nothing changes.
u32 SelectWeather(NameHash key);
/// Of the current one.
void SetWeatherIntensity(f32 intensity);

/// Once a frame, after the zones.
void UpdateWeather();
}
