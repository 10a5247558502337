// Animations that minds play on their bodies: they move the whole body, and wait while the game is paused.

#include "ai/characters/character_controller.h"
#include "animation/animation_template.h"
#include "core/text/name_hash.h"
#include "data/fort/fort_plan.h"
#include "entity/messages/message_router.h"
#include "entity/values/typed_value.h"
#include "physics/physics_component.h"
#include "render/models/model_instance.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/tags/tag_index.h"
#include "tests/program/fort_people.h"
#include "tests/program/player.h"

namespace Kovra
{
namespace
{
constexpr u32 kStep = 4712;
constexpr Vector3 kNowhere = {1e30f, 1e30f, 1e30f};

class PlayedByMinds : public testing::Test
{
protected:
    void SetUp() override
    {
        ASSERT_TRUE(mGame.StartLevel(Names::kFortLevel));
        EmptyTheFort(mGame);
        mGame.Wait(0.5f);
        FindActor(FindLocalPlayerActor()->GetId())->mDowned.mIsInvulnerable = true;
        // A step over a wall that isn't there.
        auto *step = new AnimTemplate;
        step->mId = kStep;
        step->mEntries.GrowAndAppend({.mFlags = AnimTemplateEntry::NamesClip | AnimTemplateEntry::MovesRoot,
                                      .mClip = HashName("soldier_vault")});
        ASSERT_TRUE(RegisterAnimTemplate(step));
        mActor = &AddEnemy("Rifleman", At(-1, -8, 0));
        mGame.Wait(0.3f);
        mMind = GetCharacterMind(*mActor);
        ASSERT_TRUE(mMind);
        mActor->SetAiPaused(true);
        mGame.Wait(0.3f);
        mStart = mActor->GetPosition();
        mAhead = mActor->GetOrientation().GetForward();
        mLength = GetTemplateDuration(*FindAnimationTemplate(kStep), {});
        ASSERT_GT(mLength, 0.5f);
    }

    bool IsPlaying()
    {
        constexpr NameHash kIsPlaying = 0x1C3F9D8B;
        TypedValue value;
        bool isPlaying = false;
        return mMind->GetProperty(kIsPlaying, value, nullptr) && value.GetBoolValue(isPlaying) && isPlaying;
    }

    Player mGame{kQuick};
    Actor *mActor = nullptr;
    CharacterAiController *mMind = nullptr;
    Vector3 mStart, mAhead;
    f32 mLength = 0; // seconds
};
}

TEST_F(PlayedByMinds, MovesTheBody)
{
    mMind->RequestAiAnimation(kStep, false, kNowhere, {});
    mGame.Wait(mLength + 0.5f, GameDriver::kFrameTime);
    EXPECT_LT(Length3(mActor->GetPosition() - mStart), 0.1f) << "only on the spot";
    mMind->RequestAiAnimation(kStep, true, kNowhere, {});
    mGame.Wait(mLength + 0.5f, GameDriver::kFrameTime);
    EXPECT_GT(Dot3(mActor->GetPosition() - mStart, mAhead), 0.8f);
    EXPECT_FALSE(mActor->FindClient()->IsInMove());
    EXPECT_EQ(mGame.TakeOutput(), "");
}

/// A character who is led must end at his target place, wherever the clips would take him.
TEST_F(PlayedByMinds, BringsWhoIsLedToHisPlace)
{
    mMind->PushHostState(kHeldHost);
    const Vector3 goal = mStart + mAhead * 2.5f;
    mMind->RequestAiAnimation(kStep, true, goal, QuaternionFromMatrix3(mActor->GetOrientation()));
    mGame.Wait(mLength / 2, GameDriver::kFrameTime);
    EXPECT_TRUE(mActor->FindClient()->IsInMove());
    mGame.Wait(mLength / 2 + 0.3f, GameDriver::kFrameTime);
    EXPECT_LT(Length3(mActor->GetPosition() - goal), 0.1f);
    EXPECT_EQ(mActor->GetPhysicsComponent()->GetKind(), BodyKind::OwnerMoved) << "he is still led";
    mMind->PopHostState();
    mGame.Wait(0.2f);
    EXPECT_EQ(mActor->GetPhysicsComponent()->GetKind(), BodyKind::FrameMoved);
    EXPECT_EQ(mGame.TakeOutput(), "");
}

/// A clip that the level plays on a character covers his own, and is removed when it is over.
TEST_F(PlayedByMinds, LeavesHimToHimself)
{
    ActorClient &client = *mActor->FindClient();
    const auto getHeadHeight = [&client]
    {
        constexpr i32 kHead = 6;
        ModelPlace head;
        EXPECT_TRUE(client.GetModel()->GetBoneModelSpaceTransform(kHead, head, true));
        return client.GetPosition().y - head.mPosition.y;
    };
    const f32 standing = getHeadHeight();
    for (const u32 hasEnd : {0, 1}) // the second time it ends in the middle
    {
        const ObjectAnimationPayload request{
            .mAnimation = HashName("soldier_vault"), .mBlendTime = 0.2f, .mHasRate = hasEnd, .mRate = 0.6f};
        SendEntityMessage(*mActor, CreateEntityMessage(MessageId::PlayObjectAnimation, request));
        mGame.Wait(0.5f, GameDriver::kFrameTime);
        EXPECT_GT(getHeadHeight(), standing + 0.1f);
        mGame.Wait(mLength + 0.5f, GameDriver::kFrameTime);
        EXPECT_NEAR(getHeadHeight(), standing, 0.05f);
    }
    client.SetCharacterPosture(Posture::Crouch, false);
    mGame.Wait(1.5f, GameDriver::kFrameTime);
    EXPECT_LT(getHeadHeight(), standing - 0.2f);
    EXPECT_EQ(mGame.TakeOutput(), "");
}

TEST_F(PlayedByMinds, StandsStillInAPause)
{
    mMind->RequestAiAnimation(kStep, true, kNowhere, {});
    mGame.Wait(mLength / 3, GameDriver::kFrameTime);
    mGame.Pause();
    ASSERT_TRUE(mGame.See(Names::kPausePage));
    mGame.Wait(5);
    EXPECT_TRUE(IsPlaying());
    mGame.Pause();
    mGame.Wait(mLength / 4, GameDriver::kFrameTime);
    EXPECT_TRUE(IsPlaying());
    EXPECT_TRUE(mActor->FindClient()->IsInMove());
    mGame.Wait(mLength, GameDriver::kFrameTime);
    EXPECT_FALSE(IsPlaying());
    EXPECT_FALSE(mActor->FindClient()->IsInMove());
    EXPECT_EQ(mGame.TakeOutput(), "");
}

/// Level authors can let a template choose its clips by who plays it.
TEST_F(PlayedByMinds, FitHisStance)
{
    constexpr TagDefinition kTags[] = {{"sign", nullptr, 1}, {"Stand", nullptr, 2}, {"Crouch", nullptr, 2}};
    ChunkFileWriter file;
    WriteTagTable(file, kTags);
    MemoryStream stream(file.Finish());
    ASSERT_TRUE(ReadChunks(stream, "tags"));
    for (const char *stance : {"Stand", "Crouch"})
    {
        auto *clip = new AnimationClip;
        clip->mName.AssignText(stance);
        clip->mTagKeys.GrowAndAppend(HashName("sign"));
        clip->mTagKeys.GrowAndAppend(HashName(stance));
        ASSERT_TRUE(StoreAnimationClip(clip));
    }
    AnimTemplateEntry sign{.mFlags = 0};
    sign.mTags.GrowAndAppend(HashName("sign"));
    mGame.Wait(0.1f);
    EXPECT_EQ(ResolveEntryClip(sign, mMind->GetHost().GetTags()), HashName("Stand"));
    mActor->FindClient()->SetCharacterPosture(Posture::Crouch, false);
    mGame.Wait(1.5f, GameDriver::kFrameTime);
    EXPECT_EQ(ResolveEntryClip(sign, mMind->GetHost().GetTags()), HashName("Crouch"));
}
}
