#include "audio/space/occlusion.h"

#include "physics/collision/object_tree.h"
#include "resources/blueprints/blueprint_file.h"
#include "tests/audio/audio_fixture.h"
#include "tests/physics/test_world.h"
#include "tests/support/test_clock.h"

namespace Kovra
{
namespace
{
class Occlusion : public AudioFixture
{
protected:
    /// Puts six walls ahead, at 10, 20 ... 60. Each blocks half of a sound.
    void SetUp() override
    {
        AudioFixture::SetUp();
        Triangles walls;
        for (f32 z = 10; z <= 60; z += 10)
        {
            AddBox(walls, {{-5, 5}, {-5, 5}, {z, z + 0.5f}});
        }
        LoadTestWorld(walls);
        gOcclusionRules = {[](const RayHit &) { return 0.5f; }};
        AddWave("hiss", MakeSine(6000, 480), true);
        AdvanceClocks(1); // ends any round that was running, so that a new one begins
        UpdateAllAudio();
    }

    void TearDown() override
    {
        gOcclusionRules = {};
        FreeStaticCollisionQuads();
        AudioFixture::TearDown();
    }

    static SoundVoice &PlayAt(f32 z)
    {
        SoundVoice &voice = *GetSoundVoice(CreateBufferedVoice(HashName("hiss"), true, false, 0));
        voice.mPositioned = true;
        voice.mOutputMode = VoiceOutputMode::Panned;
        voice.SetVoicePosition({0, 0, z});
        voice.SetOcclusionEnabled(true);
        voice.Play();
        return voice;
    }
};

/// Any ray hits it after 2 units.
struct Body final : CollidableObject
{
    Body() { AddCollidableObject(this); }
    ~Body() { RemoveCollidableObject(this); }
    EntityId GetRayEntity() const override { return 7; }
    u16 GetRayKind() const override { return 0; }
    Bounds GetRayBounds() const override { return {{-2, 2}, {-2, 2}, {-2, 2}}; }
    bool RayTest(const RayQuery &, RayHit &hit) override
    {
        hit.mDistance = 2;
        hit.mEntity = GetRayEntity();
        return true;
    }
};
}

TEST_F(Occlusion, UpToFourWallsAndTheBodiesBetweenCountFromTheStart)
{
    EXPECT_EQ(PlayAt(10.05f).mOcclusionCurrent, 0) << "it lies on the wall";
    EXPECT_EQ(PlayAt(15).mOcclusionCurrent, 0.5f);
    EXPECT_EQ(PlayAt(25).mOcclusionCurrent, 0.75f);
    EXPECT_EQ(PlayAt(65).mOcclusionCurrent, 0.9375f);

    Body body;
    EXPECT_EQ(PlayAt(15).mOcclusionCurrent, 0.75f);
    SoundVoice &own = PlayAt(15);
    own.mEmitter = body.GetRayEntity();
    own.mOcclusionInitialised = false;
    RunFrames(1);
    EXPECT_EQ(own.mOcclusionTarget, 0.5f) << "who speaks isn't in his own way";
    SetListenerEntity(body.GetRayEntity(), 0);
    EXPECT_EQ(PlayAt(15).mOcclusionCurrent, 0.5f);

    gOcclusionRules.mAreInSameRoom = [](const Vector3 &, const Vector3 &) { return true; };
    EXPECT_EQ(PlayAt(15).mOcclusionCurrent, 0.3f);
}

TEST_F(Occlusion, SoundThatGoesBehindWallsDullsBitByBit)
{
    SoundVoice &voice = PlayAt(5);
    RunFrames();
    const f32 clear = GetPeak(RunFrames());
    voice.SetVoicePosition({0, 0, 25});
    RunFrames(30);
    EXPECT_NEAR(voice.mOcclusionCurrent, 0.25f, 0.055f) << "it is noticed within 0.1 s";
    RunFrames(60);
    EXPECT_EQ(voice.mOcclusionCurrent, 0.75f);
    EXPECT_LT(GetPeak(RunFrames()), clear / 4);

    // Menus and loading screens cast no rays.
    voice.SetVoicePosition({0, 0, 5});
    for (u32 frame = 0; frame < 5; ++frame)
    {
        AdvanceClocks();
        UpdateAudio(kUpdateMixer | kUpdateSounds);
    }
    EXPECT_EQ(voice.mOcclusionTarget, 0.75f);
}

TEST_F(Occlusion, VoicesTakeTurnsWithinTheBudget)
{
    static u32 sRays;
    const TestClock clock;
    gOcclusionRules.mOfSurface = [](const RayHit &)
    {
        ++sRays;
        TestClock::Advance(0.0004);
        return 0.5f;
    };
    std::vector<SoundVoice *> voices;
    for (u32 count = 0; count < 10; ++count)
    {
        voices.push_back(&PlayAt(5));
    }
    for (SoundVoice *voice : voices)
    {
        voice->SetVoicePosition({0, 0, 15});
    }
    const auto countRays = [this]
    {
        sRays = 0;
        RunFrames();
        return sRays;
    };
    u32 first = countRays();
    for (u32 frame = 0; frame < 12 && first == 0; ++frame)
    {
        first = countRays();
    }
    std::vector<u32> raysByFrame = {first};
    for (u32 frame = 1; frame < 10; ++frame)
    {
        raysByFrame.push_back(countRays());
    }
    EXPECT_EQ(raysByFrame, (std::vector<u32>{3, 3, 3, 1, 0, 0, 0, 0, 0, 0})) << "a round takes 0.1 s at least";
    EXPECT_GT(countRays() + countRays(), 0u);
    for (const SoundVoice *voice : voices)
    {
        EXPECT_EQ(voice->mOcclusionTarget, 0.5f);
    }
}

TEST_F(Occlusion, ARoundIsSharedOutWhereTimeStandsStill)
{
    static u32 sRays;
    const TestClock clock;
    gOcclusionRules.mOfSurface = [](const RayHit &)
    {
        ++sRays;
        return 0.5f;
    };
    for (u32 count = 0; count < 20; ++count)
    {
        PlayAt(5).SetVoicePosition({0, 0, 15});
    }
    std::vector<u32> raysByFrame;
    for (u32 frame = 0; frame < 15; ++frame) // the round before it takes 0.1 s
    {
        sRays = 0;
        RunFrames();
        if (sRays > 0)
        {
            raysByFrame.push_back(sRays);
        }
    }
    EXPECT_EQ(raysByFrame, (std::vector<u32>{16, 4}));
}

TEST_F(Occlusion, GameAsksTheBlueprintOfTheSurface)
{
    StartGameOcclusion();
    EXPECT_EQ(PlayAt(15).mOcclusionCurrent, 0);

    const BlueprintAttributeData wall = BlueprintAttributeData::Float(kSurfaceOcclusionAttribute, 0.25f);
    const BlueprintAttributeData flesh = BlueprintAttributeData::Float(kSurfaceOcclusionAttribute, 0.125f);
    const BlueprintData blueprints[] = {{kDefaultSurface, 0, {&wall, 1}}, {kFleshSurface, 0, {&flesh, 1}}};
    const BlueprintCategoryData categories[] = {{kSurfaceCategory, blueprints, {}}};
    ChunkFileWriter file;
    WriteBlueprintsChunk(file, categories);
    InitBlueprints();
    Load(file);
    EXPECT_EQ(PlayAt(15).mOcclusionCurrent, 0.25f);

    const Body body;
    EXPECT_EQ(PlayAt(5).mOcclusionCurrent, 0.25f) << "a thing without a material";
    gOcclusionRules.mIsPerson = [](EntityId entity) { return entity == 7; };
    EXPECT_EQ(PlayAt(5).mOcclusionCurrent, 0.125f) << "people are no walls";
    ClearBlueprints();
}
}
