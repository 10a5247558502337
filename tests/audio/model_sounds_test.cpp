#include "render/models/model_sounds.h"

#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
#include "resources/chunks/chunk_file.h"
#include "tests/audio/audio_fixture.h"
#include "tests/render/model_fixture.h"

namespace Kovra
{
namespace
{
constexpr u32 kEvent = 7;

/// A model that refers to waves directly, without sound events.
class ModelSounds : public AudioFixture
{
protected:
    void SetUp() override
    {
        AudioFixture::SetUp();
        StartModels();
        AddWave("knock", MakeConstant(0.5f, 5 * kAudioPassFrames), false);
        ASSERT_TRUE(LoadModel(MakePole().GetDesc("pole")));
    }

    void TearDown() override
    {
        ClearModels();
        AudioFixture::TearDown();
    }

    /// Returns the loudest level in the next two frames, after earlier sounds have ended.
    f32 Hear(ModelInstance &model, const Vector3 &place)
    {
        StopAllAnimationSounds(model);
        RunFrames(2);
        PlayModelEventSound(model, kEvent, nullptr, place, 0);
        return GetPeak(RunFrames(2));
    }
};
}

TEST_F(ModelSounds, WavesSoundAsTheModelSaysAndEnd)
{
    ModelResource &pole = *FindModelResource(HashName("pole"));
    ASSERT_TRUE(pole.mSounds.GrowAndAppend(
        {.mId = kEvent, .mVolume = 0.5f, .mMinDistance = 5, .mMaxDistance = 20, .mSample = HashName("knock")}));
    ModelInstance model(0u);
    model.SetModelPart(HashName("pole"), 0);
    const f32 near = Hear(model, {0, 0, 2});
    EXPECT_GT(near, 0.1f);
    EXPECT_EQ(GetVoiceCount(), 1u);
    UpdateModelSoundEmitters(model);
    EXPECT_EQ(GetVoiceCount(), 1u) << "it still sounds";
    RunFrames(10);
    UpdateModelSoundEmitters(model);
    EXPECT_EQ(GetVoiceCount(), 0u);

    EXPECT_LT(Hear(model, {0, 0, 15}), near * 0.7f);
    EXPECT_EQ(Hear(model, {0, 0, 30}), 0);

    pole.mSounds[0].mVolume = 0.25f;
    EXPECT_NEAR(Hear(model, {0, 0, 2}), near / 2, 0.01f);
    PlayModelEventSound(model, kEvent + 1, nullptr, {}, 0);
    EXPECT_EQ(GetVoiceCount(), 1u) << "the model has no such sound";
    StopAllAnimationSounds(model);
    EXPECT_EQ(GetVoiceCount(), 0u);
}

TEST_F(ModelSounds, ClipsBringTheirOwnForModelsWithoutAny)
{
    MemoryStream chunk;
    WriteStreamString(chunk, "clip");
    WriteStreamU32(chunk, kEvent);
    WriteStreamString(chunk, "knock");
    ASSERT_TRUE(chunk.SetPosition(0));
    ChunkHeader header{.mFourth = 1};
    header.mMore[0] = 1;
    ASSERT_TRUE(ReadModelSoundChunk(header, chunk));

    ModelInstance model(0u);
    model.SetModelPart(HashName("pole"), 0);
    const void *player = AddAnimationPlayerAutoId(model.GetAnimationTree(), 0, 1, HashName("clip"), nullptr);
    EXPECT_EQ(FindAnimationSoundEntry(model, kEvent, nullptr), nullptr);
    const ModelSound *sound = FindAnimationSoundEntry(model, kEvent, player);
    ASSERT_NE(sound, nullptr);
    EXPECT_EQ(sound->mSample, HashName("knock"));
    ASSERT_TRUE(FindModelResource(HashName("pole"))->mSounds.GrowAndAppend({.mId = kEvent, .mEvent = 1}));
    EXPECT_EQ(FindAnimationSoundEntry(model, kEvent, player)->mEvent, 1u) << "the model's comes first";
}
}
