#include "core/time/frame_timer.h"
#include "game/objects/deferred_spawns.h"
#include "play/screen_fade.h"

#include <gtest/gtest.h>

#include <memory>
#include <vector>

namespace Kovra
{
TEST(ScreenFade, GoesToItsColourAndBack)
{
    struct Point
    {
        f32 mTime;
        u32 mColour;
        bool mIsSettled;
    };
    const struct
    {
        FadeMode mMode;
        f32 mSeconds;
        u32 mColour;
        Point mPoints[3];
    } cases[] = {
        {FadeMode::ToColour, 1, 0xFF102030, {{0, 0x00102030, false}, {0.5f, 0x80102030, false}, {1, 0xFF102030, true}}},
        {FadeMode::FromColour, 1, 0xFF000000, {{0, 0xFF000000, false}, {0.5f, 0x80000000, false}, {1, 0, true}}},
        {FadeMode::ToColour, 0, 0x80000000, {{0, 0, false}, {0.5f, 0x80000000, true}, {9, 0x80000000, true}}},
    };
    gFrameTimer.mFrameTime = 0.125f;
    for (const auto &test : cases)
    {
        StartScreenFade(test.mMode, test.mSeconds, test.mColour);
        f32 time = 0;
        for (const Point &point : test.mPoints)
        {
            for (; time < point.mTime; time += gFrameTimer.mFrameTime)
            {
                AdvanceScreenFade();
            }
            EXPECT_EQ(GetScreenFadeColour(), point.mColour) << "at " << point.mTime;
            EXPECT_EQ(IsScreenFadeSettled(), point.mIsSettled || (test.mSeconds == 0)) << "at " << point.mTime;
        }
    }
    StopScreenFade();
    EXPECT_EQ(GetScreenFadeColour(), 0u);
}

namespace
{
class Splinter : public SpawnedObject
{
public:
    explicit Splinter(f32 life) { mEndTime = life; }
    void Expire() override { mHasExpired = true; }

    bool mHasExpired = false;
};
}

TEST(DeferredSpawns, KeepThirtyTwoObjects)
{
    static u32 sMade, sFirst;
    sMade = sFirst = 0;
    gCreateSpawnedObject = [](const DeferredSpawn &request)
    {
        sFirst = sMade++ == 0 ? request.mOwner : sFirst;
        RequestSpawn(request); // in the next frame
    };
    for (u32 index = 0; index < 40; ++index)
    {
        DeferredSpawn request;
        request.mOwner = 1000 + index;
        RequestSpawn(request);
    }
    SpawnRequestedObjects();
    EXPECT_EQ(sMade, 32u);
    EXPECT_EQ(sFirst, 1008u) << "the oldest are dropped";
    ForgetSpawnRequests();
    SpawnRequestedObjects();
    EXPECT_EQ(sMade, 32u);
    gCreateSpawnedObject = nullptr;

    std::vector<std::unique_ptr<Splinter>> splinters;
    for (u32 index = 0; index < 34; ++index)
    {
        splinters.push_back(std::make_unique<Splinter>(static_cast<f32>(10 + index * 7 % 34)));
    }
    splinters[0]->mIsPersistent = true;
    CapSpawnedObjects();
    CapSpawnedObjects();
    u32 expired = 0;
    for (const auto &splinter : splinters)
    {
        expired += splinter->mHasExpired;
    }
    EXPECT_EQ(expired, 1u);
    EXPECT_TRUE(splinters[5]->mHasExpired) << "it has the shortest life but for the persistent one";
}
}
