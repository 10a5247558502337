#include "core/streams/memory_stream.h"
#include "scenes/cutscene_track.h"

#include <cmath>

namespace Kovra
{
static CutsceneTrackKey MakeKey(const Vector3 &position, f32 time, f32 hold = 0, u32 flags = 0)
{
    return {.mPosition = position, .mTime = time, .mHold = hold, .mFlags = flags};
}

static void ExpectNear(const Vector3 &a, const Vector3 &b, f32 tolerance = 1e-3f)
{
    EXPECT_LT(Length3(a - b), tolerance) << a.x << ' ' << a.y << ' ' << a.z;
}

TEST(CutsceneTrack, FollowsItsKeys)
{
    CutsceneTrack track;
    ExpectNear(track.GetPosition(3), {});
    EXPECT_EQ(track.GetSpeed(3), 0);
    track.mKeys.GrowAndAppend(MakeKey({1, 2, 3}, 1, 2, CutsceneTrackKey::IsStraight));
    PrepareTrack(track);
    ExpectNear(track.GetPosition(100), {1, 2, 3});
    track.mKeys.GrowAndAppend(MakeKey({1, 2, 7}, 5));
    PrepareTrack(track);
    ExpectNear(track.GetPosition(0), {1, 2, 3});
    ExpectNear(track.GetPosition(2.9f), {1, 2, 3}); // held
    ExpectNear(track.GetPosition(4), {1, 2, 5});
    ExpectNear(track.GetPosition(9), {1, 2, 7});
    EXPECT_NEAR(track.GetSpeed(4), 2, 1e-4f);
    EXPECT_EQ(track.GetSpeed(2), 0);
    EXPECT_EQ(track.GetSpeed(6), 0) << "he has arrived";
    ExpectNear(track.GetOrientation(4).GetForward(), {0, 0, 1});

    track.mFlags = CutsceneTrack::Loops;
    ExpectNear(track.GetPosition(1 + 4 + 3), track.GetPosition(4));
}

TEST(CutsceneTrack, HasEvenSpeedOrEases)
{
    for (const u32 flags : {u32(CutsceneTrack::HasEvenSpeed), u32(CutsceneTrack::Eases)})
    {
        CutsceneTrack track;
        track.mFlags = flags;
        track.mKeys.GrowAndAppend(MakeKey({0, 0, 0}, 0, 0, CutsceneTrackKey::ComesToRest));
        track.mKeys.GrowAndAppend(MakeKey({4, 0, 4}, 2));
        track.mKeys.GrowAndAppend(MakeKey({8, 0, 0}, 4, 0, CutsceneTrackKey::ComesToRest));
        PrepareTrack(track);
        EXPECT_NEAR(track.mLength, 12, 0.7f);
        constexpr f32 kStep = 0.01f;
        const auto measure = [&](f32 time)
        { return Length3(track.GetPosition(time + kStep) - track.GetPosition(time)) / kStep; };
        if (flags == CutsceneTrack::HasEvenSpeed)
        {
            EXPECT_NEAR(measure(0.1f), measure(1), 0.15f);
            EXPECT_NEAR(measure(1), track.GetSpeed(1), 0.15f);
        }
        else
        {
            EXPECT_LT(measure(0), 0.3f);
            EXPECT_GT(measure(1.9f), 2);
            EXPECT_NEAR(track.GetSpeed(0), 0, 1e-3f);
            EXPECT_NEAR(track.GetSpeed(1.99f), track.GetSpeed(2.01f), 0.1f) << "no jerk at a key";
        }
    }
}

TEST(CutsceneTrack, TurnsTheShortWayRound)
{
    CutsceneTrack track;
    track.mFlags = CutsceneTrack::TurnsByKeys | CutsceneTrack::TurnsSmoothly;
    for (const f32 yaw : {3.0f, -3.0f, -2.5f})
    {
        CutsceneTrackKey key = MakeKey({}, static_cast<f32>(track.mKeys.GetCount()));
        key.mRotation = QuaternionFromAxisAngle({0, 1, 0}, yaw);
        key.mAngles = QuaternionToEulerAngles(key.mRotation);
        track.mKeys.GrowAndAppend(std::move(key));
    }
    PrepareTrack(track);
    EXPECT_LT(track.GetOrientation(0.5f).GetForward().z, -0.98f);
    ExpectNear(track.GetOrientation(1).GetForward(), MatrixFromQuaternion(track.mKeys[1].mRotation).GetForward());
}

TEST(CutsceneTrack, LooksAlongItsWay)
{
    CutsceneTrack track;
    track.mKeys.GrowAndAppend(MakeKey({0, 0, 0}, 0, 0, CutsceneTrackKey::IsStraight));
    track.mKeys.GrowAndAppend(MakeKey({0, -5, 5}, 2));
    PrepareTrack(track);
    ExpectNear(track.GetOrientation(1).GetForward(), {0, 0, 1});
    track.mFlags = CutsceneTrack::KeepsPitch;
    ExpectNear(track.GetOrientation(1).GetForward(), Normalised({0, -1, 1}));
}

TEST(CutsceneTrack, BlendsIntoTheNextOne)
{
    CutsceneTrackList list;
    CutsceneTrack *first = list.Add(), *second = list.Add();
    first->mFlags = CutsceneTrack::BlendsIntoNext;
    first->mKeys.GrowAndAppend(MakeKey({0, 0, 0}, 0));
    first->mKeys.GrowAndAppend(MakeKey({0, 0, 2}, 1));
    second->mKeys.GrowAndAppend(MakeKey({0, 0, 6}, 3));
    PrepareTrack(*first);
    PrepareTrack(*second);
    list.SelectAt(2);
    ExpectNear(list.GetPosition(2), {0, 0, 4});
    list.SelectAt(3);
    EXPECT_EQ(list.GetCurrent(), second);
}
}
