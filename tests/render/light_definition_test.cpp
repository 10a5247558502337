#include "render/lights/light_definition.h"

#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"

#include <gtest/gtest.h>

namespace Kovra
{
/// Writes the record as that version's tools did. Each number tells which field it is.
static void WriteRecord(Stream &stream, u32 version)
{
    const auto numbers = [&](bool isThere, f32 first, u32 count = 1)
    {
        for (u32 i = 0; isThere && i < count; ++i)
        {
            WriteStreamF32(stream, first + f32(i));
        }
    };
    const auto words = [&](bool isThere, std::initializer_list<u32> values)
    { WriteStreamBytes(stream, isThere ? u32(values.size() * 4) : 0, values.begin()); };
    const auto name = [&](bool isThere)
    {
        if (isThere)
        {
            WriteStreamString(stream, nullptr);
        }
    };

    words(true, {2, 0x802});
    numbers(true, 1, 14); // place, fade
    words(version >= 11, {2});
    numbers(version >= 11, 20, 6);
    for (u32 axis = 0; version < 11 && axis < 3; ++axis)
    {
        words(true, {axis == 1});
        numbers(true, f32(20 + axis));
        numbers(true, f32(23 + axis));
    }
    numbers(true, 30, 2); // phase, radius
    numbers(version >= 8, 32, 2);
    name(version >= 9);
    words(version >= 9, {34});
    name(version >= 10);
    words(version >= 10, {35});
    numbers(version >= 10, 36);
    numbers(version >= 3, 40, 6); // clip box
    numbers(true, 46, 4);
    words(true, {50, 51});
    numbers(true, 52, version >= 13 ? 2 : 1);
    numbers(true, 54, version <= 16 ? 3 : 2); // near, far
    numbers(true, 60, 4);
    words(true, {64}); // target
    numbers(true, 65, 3);
    words(true, {68});
    words(version >= 7, {69});
    words(version <= 13, {0});
    numbers(true, 70, version >= 6 ? 3 : 2); // corona
    numbers(true, 80, 12);                   // falloff to blinking
    numbers(version >= 4, 92, 4);
    numbers(version >= 5 && version <= 16, 0, 6);
    for (u32 i = 0; i < 3; ++i)
    {
        name(true);
    }
    words(true, {10003, 1, 1});
    numbers(true, 100, 4);
    words(true, {10003, 1, 1});
    numbers(true, 104);
    words(true, {version >= 14, 0xFF});
    numbers(true, 110, version >= 14 ? 3 : 2);
}

TEST(LightDefinition, RecordsOfAllVersionsAreRead)
{
    for (u32 version = 2; version <= kLightRecordVersion; ++version)
    {
        SCOPED_TRACE(version);
        MemoryStream record;
        WriteRecord(record, version);
        MemoryStream stream(record.GetData());
        LightDefinition light;
        ReadLightDefinition(light, stream, version);
        ASSERT_FALSE(stream.HasFailed());
        ASSERT_EQ(stream.GetBytesLeft(), 0u);

        const f32 angle = version < 11 ? kPi / 180 : 1;
        EXPECT_EQ(light.mFadeLength, 14);
        EXPECT_TRUE(light.mRotation.mOscillates[1] && !light.mRotation.mOscillates[2]);
        EXPECT_FLOAT_EQ(light.mRotation.mAmplitudes.y, 24 * angle);
        EXPECT_EQ(light.mShape.mRadius, 31);
        EXPECT_FLOAT_EQ(light.mShape.mInnerLimit, version >= 8 ? 32 * angle : kPi);
        EXPECT_EQ(light.mShape.mClipRotation.w, 49);
        EXPECT_EQ(light.mProjection.mDetailScale.y, version >= 13 ? 53 : 52);
        EXPECT_FLOAT_EQ(light.mProjection.mFieldOfView, 60 * angle);
        EXPECT_EQ(light.mProjection.mDetailScrollAmplitude.y, version >= 4 ? 95 : 0);
        EXPECT_EQ(light.mLightShaft, version >= 7 ? 69 : kNoEntity);
        EXPECT_EQ(light.mIntensity, 82);
        EXPECT_EQ(light.mColour, (Vector3{83, 84, 85}));
        EXPECT_EQ(light.mBlink.mOnTime.y, 91);
        EXPECT_EQ(light.mShadow.mFlags, version >= 14 ? 0xFFu : 0x12u);
        EXPECT_EQ(light.mShadow.mParam1, version >= 14 ? 112 : 1);
    }
}

static std::vector<u8> ToBytes(const LightDefinition &light)
{
    MemoryStream stream;
    WriteLightDefinition(light, stream);
    return {stream.GetData().begin(), stream.GetData().end()};
}

TEST(LightDefinition, IsWrittenAsItWasReadAndCopiedWholeByItsGroups)
{
    MemoryStream record;
    WriteRecord(record, kLightRecordVersion);
    MemoryStream stream(record.GetData());
    LightDefinition light;
    ReadLightDefinition(light, stream, kLightRecordVersion);
    EXPECT_EQ(ToBytes(light), std::vector<u8>(record.GetData().begin(), record.GetData().end()));

    LightDefinition copy;
    for (u32 group = 1; group < kAllLightGroups; group *= 2)
    {
        EXPECT_NE(ToBytes(copy), ToBytes(light));
        CopyLightSettings(copy, light, group);
    }
    EXPECT_EQ(ToBytes(copy), ToBytes(light));
}

TEST(LightDefinition, GroupsBringOnlyTheirOwnFlags)
{
    LightDefinition from, to;
    from.mFlags = 0x102;
    from.mIntensity = from.mRotationPhase = 3;
    to.mFlags = 0x2004;
    CopyLightSettings(to, from, kLightPlaceGroup);
    EXPECT_EQ(to.mFlags, 0x104u);
    EXPECT_EQ(to.mIntensity, 1);
    EXPECT_EQ(to.mRotationPhase, 3);
    CopyLightSettings(to, from, kLightStrengthGroup);
    EXPECT_EQ(to.mFlags, 0x104u);
    EXPECT_EQ(to.mIntensity, 3);
}
}
