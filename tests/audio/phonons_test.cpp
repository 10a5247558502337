#include "audio/space/phonon_chunk.h"

#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "entity/core/machine_table.h"
#include "tests/audio/sound_fixture.h"

namespace Kovra
{
namespace
{
constexpr u32 kGuid = 150000;

class Phonons : public SoundFixture
{
protected:
    /// Places a phonon at the origin. With 0 frames it loops.
    Phonon &Place(PhononSettings settings, u32 frames = 0, const VolumeShapeSet *shapes = nullptr)
    {
        mEvent = AddEvent("Placed", {AddSample("Placed", 0.5f, frames)}, frames ? kFlat : kFlatLoop);
        const PhononData phonons[] = {{kGuid, mEvent->mNameHash, settings, shapes}};
        ChunkFileWriter file;
        WritePhononChunk(file, phonons);
        Load(file);
        return *FindPhonon(kGuid);
    }

    /// Returns the loudest level there in a third of a second, once earlier sounds have faded out.
    f32 HearAt(const Vector3 &place)
    {
        SetListenerTransform(place, {}, 0);
        RunFrames(mEvent->mLooping ? 15 : 0);
        return GetPeak(RunFrames(30));
    }

    SoundEvent *mEvent = nullptr;
};
}

TEST_F(Phonons, LoopStartsInItsTurnedBoxAndLastsToItsOuterRadius)
{
    Place({.mFlags = kPhononStartsActive | kPhononIsBox | kPhononIsTurned | kPhononHasOuterRadius,
           .mInnerHalfExtents = {2, 1, 1},
           .mHalfExtents = {10, 2, 2},
           .mOrientation = QuaternionFromAxisAngle({0, 1, 0}, kPi / 2),
           .mOuterRadius = 15});
    HearAt({0, 0, 20});
    const struct
    {
        Vector3 mPlace;
        f32 mLevel;
        u32 mPlaying;
    } way[] = {{{6, 0, 0}, 0, 0}, {{0, 0, 6}, 0.25f, 1}, {{0, 0, 14}, 0, 1}, {{0, 0, 16}, 0, 0}, {{0, 0, 1}, 0.5f, 1}};
    for (const auto &step : way)
    {
        EXPECT_NEAR(HearAt(step.mPlace), step.mLevel, kExact) << step.mPlace.z;
        EXPECT_EQ(GetPlayingPhononCount(), step.mPlaying) << step.mPlace.z;
        EXPECT_EQ(GetVoiceCount(), step.mPlaying) << step.mPlace.z;
    }
}

TEST_F(Phonons, OneShotRetriggersForWhoComesBackAfterItsInterval)
{
    Place({.mFlags = kPhononStartsActive | kPhononRetriggers | kPhononWaitsForListener | kPhononTriggeredByRadius,
           .mMinDistance = 10,
           .mRadius = 10,
           .mRetriggerInterval = 2,
           .mTriggerRadius = 3},
          5);
    EXPECT_EQ(HearAt({0, 0, 11}), 0);
    EXPECT_GT(HearAt({}), 0.4f) << "the first start has waited";
    EXPECT_EQ(HearAt({0, 0, 5}) + HearAt({}), 0) << "too soon";
    EXPECT_EQ(GetPeak(RunFrames(300)), 0) << "has stayed";
    EXPECT_EQ(HearAt({0, 0, 5}), 0);
    EXPECT_GT(HearAt({}), 0.4f);
}

TEST_F(Phonons, GameSwitchesPlaysAndMovesThem)
{
    Phonon &phonon = Place({.mRadius = 10, .mRetriggerInterval = 1}, 50);
    EXPECT_EQ(HearAt({}), 0);
    PlayPhononOnce(phonon);
    EXPECT_NEAR(Hear(), 0.5f, kExact);
    SetPhononPosition(phonon, {5, 0, 0});
    EXPECT_NEAR(Hear(), 0.25f, kExact);
    SetPhononInactive(phonon);
    EXPECT_EQ(HearAfter(15), 0);
    PlayPhononOnce(phonon);
    EXPECT_EQ(GetPeak(RunFrames(100)), 0) << "too soon";
    PlayPhononOnce(phonon);
    EXPECT_GT(Hear(), 0.2f);
}

TEST_F(Phonons, ShapesGateThemAndTheLevelMayEndWhileTheyFade)
{
    VolumeShapeSet shapes;
    shapes.AddShape(new VolumeSphere({}, 4));
    Phonon &phonon = Place({.mFlags = kPhononStartsActive | kPhononHasZone | kPhononZoneInverted,
                            .mMinDistance = 10,
                            .mRadius = 10,
                            .mZoneFadeDistance = 2},
                           0,
                           &shapes);
    EXPECT_EQ(HearAt({}), 0);
    EXPECT_NEAR(HearAt({3, 0, 0}), 0.25f, kExact);
    SetPhononInactive(phonon);
    RunFrames(2);
    UnloadLevelAudio();
    EXPECT_EQ(HearAfter(3), 0);
    EXPECT_EQ(FindPhonon(kGuid), nullptr);
}

TEST_F(Phonons, RemovedOneFallsSilentAlsoInTheMidstOfAFade)
{
    VolumeShapeSet shapes;
    shapes.AddShape(new VolumeSphere({}, 4));
    Phonon &phonon = Place({.mFlags = kPhononStartsActive | kPhononHasZone, .mRadius = 10}, 0, &shapes);
    mEvent->mFadeOutTime = 10;
    EXPECT_NEAR(HearAt({}), 0.5f, kExact);
    SetPhononInactive(phonon);
    RunFrames(2);
    SetPhononActive(phonon);
    EXPECT_GT(HearAt({}), 0.9f) << "one fades, and one has begun";

    RemovePhononNode(kGuid + 1);
    EXPECT_EQ(FindPhonon(kGuid), &phonon);
    RemovePhononNode(kGuid);
    EXPECT_EQ(FindPhonon(kGuid), nullptr);
    EXPECT_EQ(HearAfter(3), 0);
    EXPECT_EQ(GetVoiceCount(), 0u);
    EXPECT_NE(CreatePhonon(kGuid), nullptr);
}

TEST_F(Phonons, WaitForRoomUnderTheLimitAndAreSilentOnAHostWithoutPlayers)
{
    Place({.mFlags = kPhononStartsActive, .mRadius = 10});
    mEvent->mInstanceLimit = 1;
    SoundHandle other = Play(mEvent);
    RunFrames(400); // more than there are instances
    EXPECT_EQ(GetPlayingPhononCount(), 0u);
    StopSound(&other, 0);
    EXPECT_NEAR(HearAt({}), 0.5f, kExact);

    ASSERT_TRUE(StartNetworkGame({.mLocalPlayerCount = 0}));
    EXPECT_EQ(HearAt({}), 0);
    ResetMessageRouting();
}

TEST_F(Phonons, FirstOfAGuidStaysAndFreshGuidsFollowThoseOfTheData)
{
    const PhononData phonons[] = {{kGuid, HashName("missing"), {.mFlags = kPhononStartsActive, .mRadius = 1}},
                                  {kGuid, 0, {.mRadius = 2}},
                                  {250000, 0, {.mRadius = 3}}};
    ChunkFileWriter file;
    WritePhononChunk(file, phonons);
    Load(file);
    EXPECT_EQ(Hear(), 0);
    EXPECT_EQ(FindPhonon(kGuid)->mRadius, 1);
    EXPECT_EQ(FindPhonon(250000)->mRadius, 3);
    EXPECT_EQ(CreatePhonon(kNoEntity)->mGuid, kGuid + 1);
    UnloadLevelAudio();
    EXPECT_EQ(CreatePhonon(kNoEntity)->mGuid, 100000u);
}

TEST_F(Phonons, OldRecordsHaveAByteForEachFlagAndOneBox)
{
    MemoryStream old;
    for (const u32 word : {1u, kGuid, 0u})
    {
        WriteStreamU32(old, word);
    }
    WriteStreamVector3(old, {1, 2, 3});
    WriteStreamBool(old, true);
    WriteQuaternion(old, {});
    WriteVector2(old, {4, 5});
    WriteBounds(old, {});
    WriteStreamBytes(old, 5, "\0\1\0\1\0");
    WriteBounds(old, {{0, 1}, {0, 1}, {0, 1}});
    WriteStreamBool(old, false);
    WriteStreamF32(old, 6);
    WriteStreamBool(old, true);
    WriteBounds(old, {});
    WriteVector2(old, {});
    WriteStreamString(old, "of the editor");

    MemoryStream stream(old.GetData());
    EXPECT_FALSE(ReadPhononChunk({.mVersion = 8}, stream));
    ASSERT_TRUE(ReadPhononChunk({.mVersion = 0, .mFourth = 1}, stream));
    EXPECT_EQ(stream.GetReadableBytes(), 0u);
    const Phonon &phonon = *FindPhonon(kGuid);
    EXPECT_EQ(phonon.mFlags, kPhononIsTurned | kPhononStartsActive | kPhononHasZone | kPhononTriggeredByBox);
    EXPECT_EQ(phonon.mRadius + phonon.mTriggerRadius, 11);
    EXPECT_TRUE(phonon.mShapes.ContainsPoint({0.5f, 0.5f, 0.5f}));
}
}
