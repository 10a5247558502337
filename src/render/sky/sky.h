#pragma once

// The sky of a level: a colour that two layers of haze cover towards the horizon, and the light of two suns.
//
//     StartSky();                               start-up
//     ResetSky();                               when a world ends; a level brings its sky in a "SKYS" chunk
//     WriteSkyChunk(file, MakeSky({...}));      data builder, see sky_presets.h
//
// Main thread.

#include "core/containers/dynamic_string.h"
#include "core/maths/vector.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

/// Covers the sky at the horizon, less and less upwards.
struct SkyHaze
{
    Vector3 mColour;
    f32 mPower = 1; // the higher, the flatter the layer
    bool mIsOn = false;
    bool mIsMirrored = false; // thins out below the horizon as well, instead of covering all of it
};

/// Shines into the whole sky, less and less away from the sun.
struct SkySun
{
    Vector3 mColour;
    Vector3 mDirection; // direction in which its light travels
    f32 mPower = 1;     // some 10 for a glow, some 1000 for a disc
    bool mIsOn = false;
};

/// Colours are light: white paper in the shade has about 1.
struct SkySettings
{
    bool mIsOn = false; // otherwise it is black
    Vector3 mColour;    // overhead
    SkyHaze mHazes[2];  // the second lies over the first, and only where there is a first one
    SkySun mSuns[2];
    Vector3 mObjectTint = {255, 255, 255}; // of objects that are drawn with the sky, 0 to 255
};

/// Pictures of older skies. Levels still name them, but nothing draws them.
struct SkyTextures
{
    static constexpr u32 kCount = 8;

    u32 mMode = 0;
    u32 mSwitches = 0; // bit 0: the last two count
    DynamicString mNames[kCount];
};

/// Registers the chunk readers.
void StartSky();

/// Resets the sky to black.
void ResetSky();

const SkySettings &GetSkySettings();
void SetSkySettings(const SkySettings &settings);
const SkyTextures &GetSkyTextures();
void SetSkyTextures(SkyTextures textures);

/// Returns the colour at the horizon, without the suns.
Vector3 GetSkyHorizonColour(const SkySettings &settings);

bool ReadSkySettings(const ChunkHeader &header, Stream &stream);
void WriteSkyChunk(Stream &stream, const SkySettings &settings);
/// "SKYB" has neither hazes nor suns: its sky is black.
void WriteOlderSkyChunk(Stream &stream, const Vector3 &objectTint);

/// Draws into the G-buffer wherever nothing was drawn yet. Within a frame.
void DrawSky();
}
