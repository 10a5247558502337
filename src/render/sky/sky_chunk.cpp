#include "render/sky/sky.h"

#include "core/streams/maths_io.h"
#include "core/streams/record_fields.h"
#include "resources/chunks/chunk_file.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace Kovra
{
static constexpr u32 kChunkType = ChunkCode("SKYS");
static constexpr u32 kOlderChunkType = ChunkCode("SKYB"); // the same, but ends before the hazes and suns
static constexpr u32 kNewestVersion = 13;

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

/// Transfers a switch that is stored as "off".
static void TransferSwitch(RecordFields &fields, const bool &isOn)
{
    fields.Set(isOn, !fields.Value(!isOn));
}

static void TransferPower(RecordFields &fields, const f32 &power)
{
    fields(power);
    fields.Set(power, std::max(power, 0.0f));
}

static void TransferFields(RecordFields &fields, const SkySettings &sky)
{
    const SkyHaze(&hazes)[2] = sky.mHazes;
    const SkySun(&suns)[2] = sky.mSuns;
    fields(sky.mColour, hazes[0].mColour, hazes[1].mColour);
    TransferSwitch(fields, hazes[0].mIsOn);
    TransferSwitch(fields, hazes[1].mIsOn);
    fields(hazes[0].mIsMirrored, hazes[1].mIsMirrored, suns[0].mColour, suns[1].mColour);
    TransferSwitch(fields, suns[0].mIsOn);
    TransferSwitch(fields, suns[1].mIsOn);
    TransferPower(fields, hazes[0].mPower);
    TransferPower(fields, hazes[1].mPower);
    TransferPower(fields, suns[0].mPower);
    TransferPower(fields, suns[1].mPower);
    fields(suns[0].mDirection, suns[1].mDirection, sky.mIsOn);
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
        ReadRecord(stream, sky.mObjectTint);
    }
    if (version >= 10)
    {
        ReadStreamString(stream, nullptr, 0);
    }
    if (version >= 13 && !isOlder)
    {
        ReadRecord(stream, sky);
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
    WriteStreamVector3(stream, {40, 40, 40}); // the rest of the header, without meaning today
    WriteStreamU32(stream, 0);
    for (u32 texture = 0; texture < SkyTextures::kCount; ++texture)
    {
        WriteStreamString(stream, "");
    }
    WriteStreamU32(stream, 0);
    WriteStreamVector3(stream, objectTint);
    WriteStreamString(stream, "");
}

void WriteOlderSkyChunk(Stream &stream, const Vector3 &objectTint)
{
    BeginSkyChunk(stream, kOlderChunkType, objectTint);
    EndChunk(stream);
}

void WriteSkyChunk(Stream &stream, const SkySettings &settings)
{
    BeginSkyChunk(stream, kChunkType, settings.mObjectTint);
    WriteRecord(stream, settings);
    EndChunk(stream);
}

void StartSky()
{
    SetChunkReader(kChunkType, ReadSkySettings);
    SetChunkReader(kOlderChunkType, ReadSkySettings);
}
}
