#include "render/sky/sky.h"

#include "core/streams/primitives.h"
#include "resources/chunks/chunk_file.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace Kovra
{
static constexpr u32 kChunkType = ChunkCode("SKYS");
static constexpr u32 kOlderChunkType = ChunkCode("SKYB"); // the same, but ends before the hazes and suns
static constexpr u32 kNewestVersion = 13;

/// Replaces NaN, which would spread over the whole picture.
static f32 ReadFinite(Stream &stream)
{
    const f32 value = ReadStreamF32(stream);
    if (!std::isfinite(value))
    {
        stream.Fail("a value of the sky is no number");
    }
    return value;
}

static Vector3 ReadVector(Stream &stream)
{
    const f32 x = ReadFinite(stream);
    const f32 y = ReadFinite(stream);
    return {x, y, ReadFinite(stream)};
}

static f32 ReadPower(Stream &stream)
{
    return std::max(ReadFinite(stream), 0.0f);
}

static void WriteVector(Stream &stream, const Vector3 &v)
{
    WriteStreamF32(stream, v.x);
    WriteStreamF32(stream, v.y);
    WriteStreamF32(stream, v.z);
}

/// Skips further objects in the sky, which older versions had.
static void SkipObjects(Stream &stream, u32 version)
{
    constexpr u32 kSize = 12 + 36 + 4;
    for (u32 count = ReadStreamCount(stream, kSize + 4); count > 0 && !stream.HasFailed(); --count)
    {
        SkipStreamBytes(stream, kSize);
        const u32 more = (ReadStreamU32(stream) != 0) + (version >= 9) + (version >= 11);
        SkipStreamBytes(stream, more * 4);
    }
}

static void ReadTextures(Stream &stream, u32 version, SkyTextures &textures)
{
    textures.mMode = ReadStreamU32(stream);
    const u32 count = version == 2 ? 6 : version <= 4 ? 7 : version <= 13 ? 8 : 0;
    for (u32 index = 0; index < count; ++index)
    {
        const bool isSwapped = version <= 5 && (index == 2 || index == 3);
        ReadStreamString(stream, textures.mNames[isSwapped ? 5 - index : index]);
    }
    const u32 switches = version >= 4 ? ReadStreamU32(stream) : 0;
    textures.mSwitches = version >= 6 ? switches : switches != 0;
    if ((textures.mSwitches & 1) == 0)
    {
        textures.mNames[6].FreeString();
        textures.mNames[7].FreeString();
    }
}

static void ReadSky(Stream &stream, SkySettings &sky)
{
    SkyHaze(&hazes)[2] = sky.mHazes;
    SkySun(&suns)[2] = sky.mSuns;
    sky.mColour = ReadVector(stream);
    hazes[0].mColour = ReadVector(stream);
    hazes[1].mColour = ReadVector(stream);
    hazes[0].mIsOn = !ReadStreamBool(stream);
    hazes[1].mIsOn = !ReadStreamBool(stream);
    hazes[0].mIsMirrored = ReadStreamBool(stream);
    hazes[1].mIsMirrored = ReadStreamBool(stream);
    suns[0].mColour = ReadVector(stream);
    suns[1].mColour = ReadVector(stream);
    suns[0].mIsOn = !ReadStreamBool(stream);
    suns[1].mIsOn = !ReadStreamBool(stream);
    hazes[0].mPower = ReadPower(stream);
    hazes[1].mPower = ReadPower(stream);
    suns[0].mPower = ReadPower(stream);
    suns[1].mPower = ReadPower(stream);
    suns[0].mDirection = ReadVector(stream);
    suns[1].mDirection = ReadVector(stream);
    sky.mIsOn = ReadStreamBool(stream);
}

bool ReadSkySettings(const ChunkHeader &header, Stream &stream)
{
    const u32 version = header.mVersion;
    const bool isOlder = header.mType == kOlderChunkType; // knows nothing of the sky's colours
    SkySettings sky = isOlder ? GetSkySettings() : SkySettings();
    SkyTextures textures;
    if (version >= 2)
    {
        ReadTextures(stream, version, textures);
    }
    if (version >= 7 && version <= 11)
    {
        SkipObjects(stream, version);
    }
    if (version >= 8)
    {
        sky.mObjectTint = ReadVector(stream);
    }
    if (version >= 10)
    {
        ReadStreamString(stream, nullptr, 0);
    }
    if (version >= 13 && !isOlder)
    {
        ReadSky(stream, sky);
    }
    if (stream.HasFailed())
    {
        return false;
    }
    SetSkySettings(sky);
    SetSkyTextures(std::move(textures));
    return true;
}

/// Writes the part that both types of chunk have in common.
static void BeginSkyChunk(Stream &stream, u32 type, const Vector3 &objectTint)
{
    BeginChunk(stream, type, kNewestVersion, 0);
    WriteVector(stream, {40, 40, 40}); // the rest of the header, without meaning today
    WriteStreamU32(stream, 0);
    for (u32 texture = 0; texture < SkyTextures::kCount; ++texture)
    {
        WriteStreamString(stream, "");
    }
    WriteStreamU32(stream, 0);
    WriteVector(stream, objectTint);
    WriteStreamString(stream, "");
}

void WriteOlderSkyChunk(Stream &stream, const Vector3 &objectTint)
{
    BeginSkyChunk(stream, kOlderChunkType, objectTint);
    EndChunk(stream);
}

void WriteSkyChunk(Stream &stream, const SkySettings &settings)
{
    const SkyHaze(&hazes)[2] = settings.mHazes;
    const SkySun(&suns)[2] = settings.mSuns;
    BeginSkyChunk(stream, kChunkType, settings.mObjectTint);
    WriteVector(stream, settings.mColour);
    WriteVector(stream, hazes[0].mColour);
    WriteVector(stream, hazes[1].mColour);
    WriteStreamBool(stream, !hazes[0].mIsOn);
    WriteStreamBool(stream, !hazes[1].mIsOn);
    WriteStreamBool(stream, hazes[0].mIsMirrored);
    WriteStreamBool(stream, hazes[1].mIsMirrored);
    WriteVector(stream, suns[0].mColour);
    WriteVector(stream, suns[1].mColour);
    WriteStreamBool(stream, !suns[0].mIsOn);
    WriteStreamBool(stream, !suns[1].mIsOn);
    WriteStreamF32(stream, hazes[0].mPower);
    WriteStreamF32(stream, hazes[1].mPower);
    WriteStreamF32(stream, suns[0].mPower);
    WriteStreamF32(stream, suns[1].mPower);
    WriteVector(stream, suns[0].mDirection);
    WriteVector(stream, suns[1].mDirection);
    WriteStreamBool(stream, settings.mIsOn);
    EndChunk(stream);
}

void StartSky()
{
    SetChunkReader(kChunkType, ReadSkySettings);
    SetChunkReader(kOlderChunkType, ReadSkySettings);
}
}
