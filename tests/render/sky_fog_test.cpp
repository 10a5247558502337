#include "core/streams/record_fields.h"
#include "render/screen/fog.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"

#include <gtest/gtest.h>

#include <limits>

namespace Kovra
{
namespace
{
class Fog : public testing::Test
{
protected:
    void SetUp() override
    {
        StartFog();
        ResetFog();
    }

    void TearDown() override { ResetFog(); }

    static bool Read(ChunkFileWriter &file)
    {
        static bool sIsRefused;
        sIsRefused = false;
        SetChunkFaultObserver([](const ChunkFault &) { sIsRefused = true; });
        MemoryStream stream(file.Finish());
        ReadChunks(stream, "fog");
        SetChunkFaultObserver(nullptr);
        return !sIsRefused;
    }
};
}

TEST_F(Fog, GrowsBetweenItsDistances)
{
    EXPECT_EQ(FogAmountAt(1000), 0);
    SetFogSwitch(true);
    static constexpr f32 kCases[][2] = {{24, 0}, {25, 0}, {137.5f, 0.5f}, {250, 1}, {3000, 1}};
    for (const auto &[distance, amount] : kCases)
    {
        EXPECT_FLOAT_EQ(FogAmountAt(distance), amount) << distance;
    }
    SetFogMaxDensity(0.5f);
    EXPECT_FLOAT_EQ(FogAmountAt(137.5f), 0.25f);
    EXPECT_TRUE(IsFogActive());
    SetFogMaxDensity(0);
    EXPECT_FALSE(IsFogActive());

    // The curve is valid only for the density that it was made for.
    SetFogMaxDensity(0.8f);
    SetFogUseCurve(true);
    SetFogCurveShape(0.25f, 0.6f);
    EXPECT_NEAR(FogAmountAt(25 + 225 * 0.25f), 0.6f, 1e-5f);
    EXPECT_NEAR(FogAmountAt(250), 0.8f, 1e-5f);
    for (f32 distance = 26; distance < 250; ++distance)
    {
        EXPECT_GT(FogAmountAt(distance), FogAmountAt(distance - 1)) << distance;
    }
    SetFogMaxDensity(1);
    EXPECT_NEAR(FogAmountAt(250), 0.8f, 1e-5f);
    SetFogUseCurve(false);
    EXPECT_FLOAT_EQ(FogAmountAt(137.5f), 0.5f);
}

TEST_F(Fog, BlendsTowardsAPlaceAndBack)
{
    FogSettings cellar;
    cellar.mColour = {0, 0.5f, 1, 1};
    cellar.mRange = {5, 45, 1.0f / 40};
    BlendCurrentFog(cellar, 0.5f);
    EXPECT_TRUE((gCurrentFog.mColour == Vector4{0.5f, 0.75f, 1, 0.5f}));
    EXPECT_FLOAT_EQ(gCurrentFog.mRange.mStart, 15);
    EXPECT_FLOAT_EQ(gCurrentFog.mRange.mInverseLength, 1 / 132.5f);
    BlendCurrentFog(cellar, 2); // the colour goes on, distances arrive
    EXPECT_TRUE((gCurrentFog.mColour == Vector4{-0.5f, 0.25f, 1, 1.5f}));
    EXPECT_EQ(gCurrentFog.mRange.mEnd, 45);
    EXPECT_EQ(gLevelFog.mRange.mEnd, 250);
    CopyFogSettings(gCurrentFog, gLevelFog);
    EXPECT_EQ(gCurrentFog.mRange.mEnd, 250);
}

TEST_F(Fog, ComesFromChunks)
{
    FogSettings fog;
    fog.mColour = {0.1f, 0.2f, 0.3f, 0.4f};
    fog.mRange = {10, 110, 0.01f};
    fog.mMaxDensity = 0.9f;
    fog.mUseCurve = true;
    fog.mCurveShape = {0.5f, 0.7f};
    ChunkFileWriter file;
    WriteFogChunk(file, fog);
    EXPECT_TRUE(Read(file));
    EXPECT_TRUE(gLevelFog.mColour == fog.mColour);
    EXPECT_NEAR(FogAmountAt(60), 0.7f, 1e-5f);
    EXPECT_EQ(FogAmountAt(111), 0.9f);

    // In a newer version the chunk only says whether there is fog.
    ChunkFileWriter newer;
    BeginChunk(newer, ChunkCode("FOG "), 2, 0);
    EndChunk(newer);
    EXPECT_TRUE(Read(newer));
    EXPECT_FALSE(IsFogActive());
    EXPECT_EQ(gLevelFog.mMaxDensity, 0.9f);

    fog.mRange.mEnd = std::numeric_limits<f32>::quiet_NaN();
    ChunkFileWriter broken;
    WriteFogChunk(broken, fog);
    EXPECT_FALSE(Read(broken));
    EXPECT_EQ(gLevelFog.mRange.mEnd, 110);
}

TEST_F(Fog, SettingsAreStoredWithTheirCurve)
{
    MemoryStream stream;
    WriteRecord(stream, gLevelFog);
    EXPECT_EQ(stream.GetData().mCount, 4u + 8 * 4 + 4 + 4 + 1 + 8 + 1);
    SetFogUseCurve(true);
    SetFogCurveShape(0.5f, 0.9f);
    stream.Clear();
    WriteRecord(stream, gLevelFog);
    stream.SetPosition(0);
    FogSettings read;
    ReadRecord(stream, read);
    EXPECT_FALSE(stream.HasFailed());
    EXPECT_EQ(stream.GetBytesLeft(), 0u);
    ResetFog();
    SetFogSwitch(true);
    BlendCurrentFog(read, 1);
    EXPECT_NEAR(FogAmountAt(137.5f), 0.9f, 1e-5f);
    stream.Clear();
    WriteStreamU32(stream, 2);
    stream.SetPosition(0);
    ReadRecord(stream, read);
    EXPECT_TRUE(stream.HasFailed());
}
}
