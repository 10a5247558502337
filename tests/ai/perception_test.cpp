// Sight, hearing and memory of characters. They look along +z.

#include "ai/behaviour/node_types.h"
#include "ai/behaviour/tree_registry.h"
#include "ai/characters/character_controller.h"
#include "ai/perception/character_brain.h"
#include "ai/perception/stimuli.h"
#include "core/streams/record_fields.h"
#include "tests/game/character_fixture.h"

#include <memory>

namespace Kovra
{
namespace
{
constexpr NameHash kTheDead = HashName("Dead"), kTheLiving = HashName("Living");
constexpr NameHash kWatcher = HashName("Watcher"), kSenses = HashName("Senses");
constexpr f32 kStep = 0.3f; // seconds

/// Writes senses that are sure of somebody who stands 10 metres away after 6 looks, and never of somebody who lies
/// there.
void WriteSenses(Stream &file)
{
    using Data = BlueprintAttributeData;
    const Data senses[] = {Data::Float("Cone.00.Range", 20),
                           Data::Float("Cone.00.Angle.Horizontal", 90),
                           Data::Float("Cone.00.Angle.Vertical.Up", 45),
                           Data::Float("Cone.00.Angle.Vertical.Down", 45),
                           Data::Float("Cone.00.Range.Score", 18),
                           Data::Float("Cone.00.Range.Score.Minimum", 10),
                           Data::Float("Cone.02.Range", 500),
                           Data::Float(0xCA199AC0, 10),
                           Data::Float(0x2666301A, 20),
                           Data::Float(0xAAAE3428, 1),
                           Data::Float(0x1AC93EC8, 0.5f),
                           Data::Float(0xDB14F3B5, 1),
                           Data::Float(0xA476A3C5, 50)};
    const Data watcher[] = {Data::Integer(ActorAttribute::kClassId, kActorClass),
                            Data::Hash(SenseAttribute::kEyes[0], kSenses),
                            Data::Hash(SenseAttribute::kEars[0], kSenses),
                            Data::Hash(ActorAttribute::kTeam, kTheDead)};
    const BlueprintData ai[] = {{kSenses, 0, senses}}, people[] = {{kWatcher, 0, watcher}};
    const BlueprintCategoryData categories[] = {{HashName("AI"), ai, {}}, {kActorCategory, people, {}}};
    WriteBlueprintsChunk(file, categories);
}

class Perception : public CharacterTest
{
protected:
    void SetUp() override
    {
        CharacterTest::SetUp();
        ChunkFileWriter file;
        WriteSenses(file);
        MemoryStream stream(file.Finish());
        ASSERT_TRUE(ReadChunks(stream, "senses.asr"));
        mSelf = &AddCharacter();
        mSelf->mBlueprintName = kWatcher;
        mSelf->mBlueprintCategory = kActorCategory;
        mSelf->SetTeam(kTheDead);
        mMind = std::make_unique<CharacterAiController>(*mSelf);
        mMind->Initialise();
    }

    void TearDown() override
    {
        mMind.reset();
        ClearStimuli();
        CharacterTest::TearDown();
    }

    static Actor &AddEnemy(const Vector3 &place)
    {
        Actor &enemy = AddCharacter(kNoEntity, place);
        enemy.SetTeam(kTheLiving);
        return enemy;
    }

    CharacterPerceptionBrain &Brain() { return *mMind->GetBrain(); }
    EntityId Look(u32 times)
    {
        for (; times > 0; --times)
        {
            Brain().Update(kStep);
            UpdateStimuli(kStep);
        }
        return mMind->GetCurrentTargetId();
    }

    Actor *mSelf = nullptr;
    std::unique_ptr<CharacterAiController> mMind;
};
}

TEST_F(Perception, NeedsAWhileToBeSureAndRemembersWhereSomebodyWas)
{
    Actor &enemy = AddEnemy({0, 0, 10});
    EXPECT_EQ(Look(3), kNoEntity);
    EXPECT_EQ(Look(6), enemy.GetId());
    EXPECT_TRUE(mMind->IsTargetKnown(enemy.GetId(), 0));

    enemy.SetPosition({0, 0, -10}); // behind it
    EXPECT_EQ(Look(10), enemy.GetId());
    EXPECT_FALSE(mMind->IsTargetKnown(enemy.GetId(), 0));
    EXPECT_TRUE(mMind->IsTargetKnown(enemy.GetId(), 5));
    EXPECT_NEAR(mMind->GetFocus()->mSourcePosition.z, 10, 0.01f);

    enemy.SetHealth(0);
    EXPECT_EQ(Look(1), kNoEntity);
}

TEST_F(Perception, SeesNobodyOutsideItsCone)
{
    const struct
    {
        Vector3 mPlace;
        Posture mPosture;
    } kUnseen[] = {{{0, 0, -5}, Posture::Stand},
                   {{11, 0, 10}, Posture::Stand},
                   {{0, 0, 21}, Posture::Stand},
                   {{0, 0, 10}, Posture::Prone}};
    Actor &enemy = AddEnemy({});
    for (const auto &[place, posture] : kUnseen)
    {
        enemy.SetPosition(place);
        enemy.SetActorConditionState(posture);
        EXPECT_EQ(Look(30), kNoEntity) << place.x << " " << place.z;
    }
    enemy.SetTeam(kTheDead); // one of its own
    enemy.SetActorConditionState(Posture::Stand);
    enemy.SetPosition({0, 0, 5});
    EXPECT_EQ(Look(30), kNoEntity);
}

TEST_F(Perception, HearsShotsOfOthersAndBelievesItsEyesFirst)
{
    Actor &far = AddEnemy({0, 0, -60}), &near = AddEnemy({0, 0, -30});
    PostWeaponStimulus(far.GetId(), far.GetPosition(), StimulusKind::kShot, 1);
    PostWeaponStimulus(mSelf->GetId(), {}, StimulusKind::kShot, 1);
    EXPECT_EQ(Look(1), kNoEntity);
    PostWeaponStimulus(near.GetId(), near.GetPosition(), StimulusKind::kShot, 1);
    EXPECT_EQ(Look(1), near.GetId());
    EXPECT_EQ(mMind->GetFocus()->mOrigin, PerceptionOrigin::Heard);
    EXPECT_EQ(Look(5), near.GetId()) << "it remembers";
    EXPECT_TRUE(GetStimuli().IsEmpty());

    Actor &seen = AddEnemy({0, 0, 5});
    EXPECT_EQ(Look(12), seen.GetId());
    seen.SetHealth(0);
    EXPECT_EQ(Look(1), near.GetId());
    near.SetHealth(0);
    EXPECT_EQ(Look(1), kNoEntity);
}

/// Characters find dead comrades, remember where they lie, and forget them when they rise again.
TEST_F(Perception, FindsItsDead)
{
    Actor &friendly = AddCharacter(kNoEntity, {0, 0, 8});
    friendly.SetTeam(kTheDead);
    EXPECT_EQ(Look(6), kNoEntity);
    friendly.SetHealth(0);
    EXPECT_EQ(Look(1), friendly.GetId());
    EXPECT_EQ(mMind->GetFocus()->mState, PerceptionState::Perceived);

    friendly.SetPosition({0, 0, -8}); // somebody has carried him off
    EXPECT_EQ(Look(3), friendly.GetId());
    EXPECT_EQ(mMind->GetFocus()->mState, PerceptionState::Remembered);
    EXPECT_NEAR(mMind->GetFocus()->mSourcePosition.z, 8, 0.01f);
    EXPECT_GT(mMind->GetFocus()->mAge, 0.5f);

    friendly.SetHealth(100);
    EXPECT_EQ(Look(1), kNoEntity);
}

TEST_F(Perception, FollowsOrdersAndCheckpoints)
{
    Actor &enemy = AddEnemy({0, 0, -10});
    const auto tell = [this](MessageId id, const auto &payload)
    {
        EntityMessage *message = CreateEntityMessage(id, payload);
        EXPECT_TRUE(message && mMind->HandleMessage(*message));
        ReleaseEntityMessage(message);
        return Look(1);
    };
    EXPECT_EQ(tell(MessageId::AddTarget, TargetPayload{.mTarget = enemy.GetId()}), enemy.GetId());

    MemoryStream saved;
    WriteRecord(saved, *mMind);
    EXPECT_EQ(tell(MessageId::SetTargetFilter, TargetFilterPayload{1, 1, 0, enemy.GetId()}), kNoEntity);
    EXPECT_EQ(tell(MessageId::SetTargetFilter, TargetFilterPayload{2, 7, 0, kNoEntity}), enemy.GetId());
    EXPECT_EQ(tell(MessageId::RemoveTarget, RemoveTargetPayload{.mTarget = enemy.GetId()}), kNoEntity);

    for (u32 size = 0; size <= saved.GetData().mCount; ++size)
    {
        CharacterAiController other(*mSelf);
        other.Initialise();
        MemoryStream stream(saved.GetData().mData, size);
        ReadRecord(stream, other);
        ASSERT_EQ(stream.HasFailed(), size != saved.GetData().mCount) << size;
        ASSERT_TRUE(stream.HasFailed() || other.GetCurrentTargetId() == enemy.GetId());
        other.Shutdown();
    }
}

/// Old levels name a tree that no longer exists.
TEST_F(Perception, FollowsTheTreeThatReplacesItsOwn)
{
    constexpr u32 kOld = 0x835B3095, kNew = 0x4F4A5C84, kIdle = 103;
    auto *tree = new BehaviourTree;
    tree->mTreeId = kNew;
    tree->mRoot = CreateBehaviourNode(kIdle, kIdle);
    ASSERT_TRUE(RegisterBehaviourTree(tree));
    mSelf->mTree = kOld;
    EntityMessage message;
    message.mId = MessageId::Activate;
    mMind->HandleMessage(message);
    ASSERT_TRUE(mMind->GetTaskStackTop());
    EXPECT_EQ(mMind->GetTaskStackTop()->GetTreeId(), kNew);
    mMind->Shutdown();
    ClearBehaviourTrees();
}

TEST(Marksmanship, MarksmenGetUsedToTheDistance)
{
    constexpr f32 kFar = 60, kNear = 10; // metres
    Marksmanship marksman{.mFirstShots = 2, .mFirstRange = 30, .mHitChance = 100, .mTakesItsTime = true};
    EXPECT_FALSE(marksman.MayHit(kFar));
    EXPECT_FALSE(marksman.MayHit(kFar));
    EXPECT_TRUE(marksman.MayHit(kFar));

    Marksmanship other{.mFirstShots = 1, .mFirstRange = 30, .mHitChance = 100};
    EXPECT_FALSE(other.MayHit(kFar));
    EXPECT_FALSE(other.MayHit(kFar));
    EXPECT_TRUE(other.MayHit(kNear));
    EXPECT_TRUE(other.MayHit(kFar)); // he has hit his stride
}
}
