#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "core/time/frame_timer.h"
#include "entity/core/client_object.h"
#include "render/models/draw_list.h"
#include "render/sky/sky_objects.h"
#include "render/sky/sky_presets.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/render/scene_fixture.h"

#include <cstring>
#include <string>

namespace Kovra
{
namespace
{
/// Open country with houses up to the end of the view, on a hazy evening.
class Evening : public SceneTest
{
protected:
    void SetUp() override
    {
        SceneTest::SetUp();
        RemoveRenderPass(3); // the picture comes from the program's own tone mapping
        gFrameTimer.mFrameTime = 0.1f;
    }

    void TearDown() override
    {
        ResetFog();
        SceneTest::TearDown();
    }

    void MakeScene() override
    {
        AddQuad({-3000, 0, -3000}, {6000, 0, 0}, {0, 0, 6000}, 0xFF080C0E);
        for (i32 i = 0; i < 60; ++i)
        {
            const f32 distance = 12 + static_cast<f32>(i * i) * 0.5f;
            const f32 side = (i % 2 ? 1.0f : -1.0f) * (5 + distance * 0.12f * static_cast<f32>(i % 5));
            const f32 size = 2 + distance * 0.03f;
            AddBox({side, -size, distance}, {side + size * 1.5f, 0, distance + size}, i % 3 ? 0xFF0C1016 : 0xFF14181C);
        }
        sScene.mWaterStart = GetVertexCount();
        const SkySettings sky = MakeSky({.mSunHeading = 0.25f, .mSunHeight = 0.07f, .mHaze = 0.7f});
        ChunkFileWriter file;
        WriteSkyChunk(file, sky);
        WriteFogChunk(file, MakeHazeFog(sky, 20, 700));
        StartSky();
        StartFog();
        MemoryStream stream(file.Finish());
        EXPECT_TRUE(ReadChunks(stream, "evening"));
    }

    /// Draws the picture after the exposure has adapted.
    static Picture Draw(const Vector3 &angles, const char *name)
    {
        ApplyCamera({.mPosition = {0, -2.2f, -6}, .mOrientation = MatrixFromEulerAngles(angles), .mFov = 1});
        for (u32 frame = 0; frame < 80; ++frame)
        {
            RenderGameFrame();
        }
        const Picture picture = Capture();
        ShowPicture(picture, name);
        return picture;
    }

    static i32 Red(u32 colour) { return static_cast<i32>(colour >> 24); }
    static i32 Blue(u32 colour) { return static_cast<i32>(colour >> 8 & 255); }

    /// Returns the largest difference between two vertical neighbours.
    static i32 FindEdge(const Picture &picture, u32 x)
    {
        i32 largest = 0;
        for (u32 y = 1; y < picture.mHeight; ++y)
        {
            largest = std::max(largest, std::abs(Red(picture.At(x, y)) - Red(picture.At(x, y - 1))));
        }
        return largest;
    }
};

/// Reads one chunk into the sky's settings. `write` adds the data after the header.
template <class Write>
void ReadOldSky(u32 version, const Write &write, u32 type = ChunkCode("SKYS"))
{
    ChunkFileWriter file;
    BeginChunk(file, type, version, 0);
    for (u32 word = 0; word < 3; ++word)
    {
        WriteStreamU32(file, 0);
    }
    write(file);
    EndChunk(file);
    StartSky();
    SetChunkFaultObserver([](const ChunkFault &fault) { ADD_FAILURE() << fault.mReason << ", " << fault.mUnread; });
    MemoryStream stream(file.Finish());
    EXPECT_TRUE(ReadChunks(stream, "old"));
    SetChunkFaultObserver(nullptr);
}

std::string GetTextureNames()
{
    std::string names;
    for (const DynamicString &name : GetSkyTextures().mNames)
    {
        names += name.IsEmpty() ? "-" : name.GetText();
    }
    return names;
}

class Moon : public PlacedClientObject
{
public:
    Moon() : PlacedClientObject(0x8001, 77) {}
    void UpdatePose() override {}
};
}

TEST_F(Evening, GroundEndsInTheSkyWithoutAnEdge)
{
    const Picture sunset = Draw({}, "evening");
    EXPECT_GT(Blue(sunset.At(5, 5)), Red(sunset.At(5, 5)));               // dark blue above
    EXPECT_GT(Red(sunset.At(5, 130)), Blue(sunset.At(5, 130)) + 50);      // orange at the horizon
    EXPECT_GT(Red(sunset.At(302, 116)) + Blue(sunset.At(302, 116)), 500); // the sun
    EXPECT_LT(Red(sunset.At(240, 265)), 90);                              // the ground in front isn't in the fog
    const Picture away = Draw({0.1f, 3, 0}, "evening_away");
    const Picture across = Draw({0.1f, 1.45f, 0}, "evening_across");
    for (u32 x = 0; x < away.mWidth; x += 16)
    {
        EXPECT_LT(FindEdge(away, x), 24) << x;
        EXPECT_LT(FindEdge(across, x), 24) << x;
    }
}

TEST(Sky, ReadsSkiesOfAllAges)
{
    const auto writeNames = [](Stream &file, u32 count)
    {
        WriteStreamU32(file, 7);
        for (u32 i = 0; i < count; ++i)
        {
            const char name[] = {static_cast<char>('A' + i), '\0'};
            WriteStreamString(file, name);
        }
    };
    SetSkySettings({.mIsOn = true});
    ReadOldSky(1, [](Stream &) {});
    EXPECT_EQ(GetTextureNames(), "--------");
    EXPECT_FALSE(GetSkySettings().mIsOn);
    ReadOldSky(2, [&](Stream &file) { writeNames(file, 6); });
    EXPECT_EQ(GetTextureNames(), "ABDCEF--");
    for (const u32 hasSecondLayer : {0, 2})
    {
        ReadOldSky(5,
                   [&](Stream &file)
                   {
                       writeNames(file, 8);
                       WriteStreamU32(file, hasSecondLayer);
                   });
        EXPECT_EQ(GetTextureNames(), hasSecondLayer ? "ABDCEFGH" : "ABDCEF--");
    }
    ReadOldSky(11,
               [&](Stream &file)
               {
                   writeNames(file, 8);
                   WriteStreamU32(file, 9);
                   WriteStreamU32(file, 2); // obsolete records
                   for (const u32 word : {0, 1})
                   {
                       const u8 record[12 + 36 + 4] = {};
                       WriteStreamBytes(file, sizeof(record), record);
                       WriteStreamU32(file, word);
                       WriteStreamBytes(file, word ? 12 : 8, record);
                   }
                   for (const f32 part : {255.0f, 128.0f, 0.0f})
                   {
                       WriteStreamF32(file, part);
                   }
                   WriteStreamString(file, "ignored");
               });
    EXPECT_EQ(GetTextureNames(), "ABCDEFGH");
    EXPECT_EQ(GetSkyTextures().mSwitches, 9u);
    EXPECT_TRUE((GetSkySettings().mObjectTint == Vector3{255, 128, 0}));
    for (const u32 version : {13, 14})
    {
        const auto writeWithoutSuns = [&](Stream &file)
        {
            writeNames(file, version == 13 ? 8 : 0);
            WriteStreamU32(file, 1);
            WriteStreamVector3(file, {1, 2, f32(version)});
            WriteStreamString(file, "ignored");
        };
        ReadOldSky(version, writeWithoutSuns, ChunkCode("SKYB"));
        EXPECT_EQ(GetTextureNames(), version == 13 ? "ABCDEFGH" : "--------");
        EXPECT_EQ(GetSkySettings().mObjectTint.z, f32(version));
    }
    ResetSky();
}

TEST(Sky, WrittenSkyComesBack)
{
    SkySettings sky = MakeSky({.mSunHeading = 1, .mSunHeight = 0.2f, .mHaze = 0.3f});
    sky.mHazes[1].mIsMirrored = true;
    sky.mSuns[1].mIsOn = false;
    sky.mObjectTint = {1, 2, 3};
    ChunkFileWriter file;
    WriteSkyChunk(file, sky);
    StartSky();
    MemoryStream stream(file.Finish());
    EXPECT_TRUE(ReadChunks(stream, "sky"));
    ChunkFileWriter again;
    WriteSkyChunk(again, GetSkySettings());
    const Span<const u8> first = file.GetData();
    ASSERT_EQ(first.mCount, again.Finish().mCount);
    EXPECT_EQ(std::memcmp(first.mData, again.GetData().mData, first.mCount), 0);
    EXPECT_TRUE(GetSkySettings().mHazes[1].mIsMirrored);
    EXPECT_FALSE(GetSkySettings().mHazes[0].mIsMirrored);
    EXPECT_FALSE(GetSkySettings().mSuns[1].mIsOn);
    ResetSky();
}

TEST_F(Evening, SkyObjectsStayAroundTheCamera)
{
    static std::string sDrawn;
    static SkyObjectPlace sPlace;
    sDrawn.clear();
    Moon moon;
    moon.SetTransform({100, -50, 0}, {});
    SetDrawnWithSky(moon, true);
    gDrawSkyObject = [](PlacedClientObject &object, const SkyObjectPlace &place)
    {
        sDrawn += IsDrawingTranslucentModels() ? 't' : 'o';
        sPlace = place;
        SetDrawnWithSky(object, !IsDrawingTranslucentModels()); // may leave while it is drawn
    };
    SkySettings sky = GetSkySettings();
    sky.mObjectTint = {255, 128, 0};
    SetSkySettings(sky);
    RenderGameFrame();
    EXPECT_EQ(sDrawn, "ot");
    EXPECT_EQ(sPlace.mColour, 0xFF804000u);
    EXPECT_TRUE((sPlace.mPosition == Vector3{100, -52.2f, -6}));
    RenderGameFrame();
    EXPECT_EQ(sDrawn, "ot");
    gDrawSkyObject = nullptr;
}
}
