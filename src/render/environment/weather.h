#pragma once

// Weather around the camera. A level has some presets in its "WTHR" chunk; one of them is selected, and zones set its
// intensity (environment_zones.h).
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

    // Values with a number are only stored.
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
    f32 mFirstIntensity = 0; // from the level's data
    f32 mValue10 = 2;
    NameHash mEffect = 0; // shown around the camera
    f32 mEffectDrop = 2;  // metres below it
};

bool ReadWeatherChunk(const ChunkHeader &header, Stream &stream);
void WriteWeatherChunk(Stream &file, Span<const WeatherPreset> presets);

/// Start-up: registers the reader.
void StartWeather();
/// Call it when a level is unloaded, and before another one is read.
void ClearWeather();
/// Call it when a level restarts: resets the weather to the level's data.
void RestartWeather();

Span<const WeatherPreset> GetWeatherPresets();
/// Returns null if the level has none.
const WeatherPreset *GetCurrentWeather();
/// Returns 0 to below 1, at the speed of the current preset.
f32 GetWeatherPhase();
/// Returns the preset's index. If none has this key, returns the number of presets and changes nothing.
u32 SelectWeather(NameHash key);
/// Sets the intensity of the current preset.
void SetWeatherIntensity(f32 intensity);

/// Once a frame, after the zones.
void UpdateWeather();
}
