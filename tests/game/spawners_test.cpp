// Enemies spawn, as many as allowed, and where no player sees it.

#include "core/maths/random.h"
#include "game/characters/character_change.h"
#include "game/spawners/spawn_controller.h"
#include "tests/game/character_fixture.h"

#include <set>

namespace Kovra
{
namespace
{
constexpr EntityId kController = 500, kFirstPoint = 501, kSecondPoint = 502;

class Spawners : public CharacterTest
{
protected:
    static SpawnPoint &AddPoint(EntityId id, const Vector3 &position)
    {
        auto *point = new SpawnPoint(id);
        point->mPosition = position;
        point->mReuseDelay = 0;
        point->ReapplyState();
        return *point;
    }

    static SpawnController &AddController(const SpawnLimits &limits)
    {
        auto *controller = new SpawnController(kController);
        controller->mLimits[0] = limits;
        controller->mMinimumDelay = controller->mMaximumDelay = 0;
        controller->mTemplates.GrowAndAppend({.mBlueprintName = kDrudge, .mBlueprintCategory = kActorCategory});
        controller->mPoints.GrowAndAppend({kFirstPoint});
        controller->mPoints.GrowAndAppend({kSecondPoint});
        controller->ReapplyState();
        return *controller;
    }

    /// The listener receives the number of each event.
    static void Listen(BaseEntity &spawner, std::initializer_list<u16> events)
    {
        LoadNumberedLinks(400);
        std::vector<EventLinkRef> links;
        for (const u16 event : events)
        {
            links.push_back({event, event});
        }
        ASSERT_TRUE(spawner.SetEventLinks(links));
    }

    static void KillOne()
    {
        for (Actor *actor : GetActors())
        {
            if (actor->GetHealth() > 0 && actor->mPlayer == kNoEntity)
            {
                actor->Kill();
                return;
            }
        }
    }

    template <class Spawner>
    static std::vector<u8> SaveSpawner(const Spawner &spawner)
    {
        MemoryStream stream;
        spawner.Write(stream);
        return {stream.GetData().begin(), stream.GetData().end()};
    }

    template <class Spawner>
    static void ExpectSameAgain(const Spawner &spawner)
    {
        const std::vector<u8> record = SaveSpawner(spawner);
        for (u32 size = 0; size <= record.size(); ++size)
        {
            auto *copy = new Spawner(kNoEntity);
            MemoryStream stream(record.data(), size);
            copy->Read(stream);
            ASSERT_EQ(stream.HasFailed(), size != record.size()) << size << " of " << record.size();
            if (size == record.size())
            {
                EXPECT_EQ(SaveSpawner(*copy), record);
            }
            copy->MarkForDestroy();
        }
    }
};
}

TEST_F(Spawners, KeepsAsManyAliveAsAllowedUntilAllHaveCome)
{
    AddPoint(kFirstPoint, {-5, 0, 0});
    AddPoint(kSecondPoint, {5, 0, 0});
    SpawnController &controller = AddController({.mMaxInPlay = 2, .mMaxToSpawn = 3});
    Listen(controller, {3, 120, 121, 122, 123, 223, 250, 251, 252, 253});
    Play(0.5f);
    EXPECT_EQ(controller.GetInPlayCount(), 2u);
    EXPECT_EQ(TakeHeard(), "121 223 122 223 ");
    for (const Actor *actor : GetActors())
    {
        EXPECT_TRUE(actor->FindClient());
        EXPECT_EQ(actor->mSpawner, kController);
        EXPECT_NEAR(std::abs(actor->GetPosition().x), 5, 0.1f);
    }
    KillOne();
    Play(0.5f);
    EXPECT_EQ(TakeHeard(), "3 251 123 250 223 ");
    KillOne();
    KillOne();
    Play(0.5f);
    EXPECT_EQ(TakeHeard(), "3 252 3 120 253 ");
    Send(kController, MessageId::SetMaxToSpawn, RelativeValuePayload{1, 1});
    Play(0.5f);
    EXPECT_EQ(controller.GetInPlayCount(), 1u) << "another one";
    TakeHeard();
    KillOne();
    EXPECT_EQ(TakeHeard(), "3 120 ");
    Send(kController, MessageId::ResetSpawnCount);
    Play(0.5f);
    EXPECT_EQ(controller.GetInPlayCount(), 2u);
    Send(kController, MessageId::KillSpawned);
    EXPECT_EQ(controller.GetInPlayCount(), 0u);
}

TEST_F(Spawners, WhoBecomesSomebodyElseStillCounts)
{
    AddPoint(kFirstPoint, {5, 0, 0});
    SpawnController &controller = AddController({.mMaxInPlay = 1, .mMaxToSpawn = 1});
    Listen(controller, {3, 120});
    Play(0.5f);
    ASSERT_EQ(GetActors().GetCount(), 1u);
    ASSERT_TRUE(ReplaceObjectByBlueprint(**GetActors().begin(), kLimping, 0));
    Play(0.5f);
    EXPECT_EQ(GetActors().GetCount(), 1u);
    EXPECT_EQ(controller.GetInPlayCount(), 1u);
    EXPECT_EQ(TakeHeard(), "");
    KillOne();
    EXPECT_EQ(TakeHeard(), "3 120 ");
}

TEST_F(Spawners, SayWhatHasTheCharacterInMind)
{
    constexpr NameHash kTree = 77, kOtherTree = 78;
    AddPoint(kFirstPoint, {5, 0, 0});
    SpawnController &controller = AddController({.mMaxInPlay = 1, .mMaxToSpawn = 2});
    controller.mTemplates[0].mVariant = kTree;
    Play(0.5f);
    ASSERT_EQ(GetActors().GetCount(), 1u);
    EXPECT_EQ((*GetActors().begin())->mTree, kTree);
    const SpawnRequestPayload anybody = {.mVariant = kOtherTree, .mSpawnPoint = kFirstPoint, .mIgnoresLimit = 1};
    Send(kController, MessageId::RequestSpawn, anybody);
    u32 count = 0;
    for (const Actor *actor : GetActors())
    {
        count += actor->mTree == kOtherTree;
    }
    EXPECT_EQ(count, 1u);
}

TEST_F(Spawners, NobodyComesWhereAPlayerSeesItOrInsideSomebody)
{
    SpawnPoint &point = AddPoint(kFirstPoint, {5, 0, 0});
    point.mSpawnPointFlags |= SpawnPoint::IsHiddenFromPlayers;
    SpawnController &controller = AddController({.mMaxInPlay = 3, .mMaxToSpawn = 3});
    Actor &player = AddCharacter(kFirstPlayer, {0, 0, 0});
    Play(0.5f);
    EXPECT_EQ(controller.GetInPlayCount(), 0u);
    point.mSpawnPointFlags &= ~u32(SpawnPoint::IsHiddenFromPlayers);
    OrientedNode elsewhere(kNoEntity);
    elsewhere.mPosition = player.GetPosition();
    point.mPositionNode = elsewhere.GetId();
    Play(0.5f);
    EXPECT_EQ(controller.GetInPlayCount(), 0u) << "he would stand in the player";
    point.mPositionNode = kNoEntity;
    controller.mControllerFlags |= SpawnController::ChecksDistance;
    controller.mMinimumDistance = 6;
    Play(0.5f);
    EXPECT_EQ(controller.GetInPlayCount(), 0u);
    player.SetPosition({-5, 0, 0});
    player.mLookDirection = {-1, 0, 0};
    controller.mControllerFlags |= SpawnController::OnlyInView;
    Play(0.5f);
    EXPECT_EQ(controller.GetInPlayCount(), 0u);
    AddCharacter(kFirstPlayer + 1, {-5, 0, 0}).mLookDirection = {1, 0, 0}; // his friend looks there
    Play(0.5f);
    EXPECT_EQ(controller.GetInPlayCount(), 1u) << "the first one still stands there";
}

TEST_F(Spawners, RequestsWaitForRoomUnlessTheyIgnoreIt)
{
    SpawnPoint &point = AddPoint(kFirstPoint, {5, 0, 0});
    AddPoint(kSecondPoint, {-5, 0, 0});
    SpawnController &controller = AddController({.mMaxInPlay = 1, .mMaxToSpawn = 4});
    Play(0.2f);
    SpawnRequestPayload request = {kLimping, kActorCategory, 0, kFirstPoint};
    Send(kController, MessageId::RequestSpawn, request);
    EXPECT_EQ(controller.GetInPlayCount(), 1u);
    request.mIgnoresLimit = 1;
    Send(kController, MessageId::RequestSpawn, request);
    EXPECT_EQ(controller.GetInPlayCount(), 2u);
    KillOne();
    KillOne();
    Play(0.2f);
    EXPECT_EQ(controller.GetInPlayCount(), 1u);

    // A point that works alone spawns any character it is asked for, if that exists.
    const u32 count = GetActors().GetCount();
    request.mBlueprintName = kNobody;
    Send(kFirstPoint, MessageId::RequestSpawn, request);
    EXPECT_EQ(GetActors().GetCount(), count);
    request.mBlueprintName = kDrudge;
    Send(kFirstPoint, MessageId::RequestSpawn, request);
    EXPECT_EQ(GetActors().GetCount(), count + 1);
    Send(kFirstPoint, MessageId::SetMaxToSpawn, RelativeValuePayload{1, 3});
    EXPECT_EQ(point.mMaxToSpawn, 2) << "no limit is -1";
}

TEST_F(Spawners, WhoeverHasToWaitComesEvenIfNobodyComesUnasked)
{
    AddPoint(kFirstPoint, {5, 0, 0});
    AddPoint(kSecondPoint, {-5, 0, 0});
    SpawnController &controller = AddController({.mMaxInPlay = 1, .mMaxToSpawn = 4});
    const auto restore = [&]
    {
        MemoryStream record;
        controller.Write(record);
        record.SetPosition(0);
        controller.Read(record);
        ASSERT_FALSE(record.HasFailed());
    };
    controller.mControllerFlags = SpawnController::OnlyOnRequest;
    controller.mMinimumGameDelay = controller.mMaximumGameDelay = 0.1f;
    restore();
    Play(0.2f);
    EXPECT_EQ(controller.GetInPlayCount(), 0u);
    Send(kController, MessageId::RequestSpawn, SpawnRequestPayload{});
    Send(kController, MessageId::RequestSpawn, SpawnRequestPayload{});
    restore(); // from a checkpoint
    Play(0.2f);
    EXPECT_EQ(controller.GetInPlayCount(), 1u);
    KillOne();
    Play(0.2f);
    EXPECT_EQ(controller.GetInPlayCount(), 1u) << "the second one";
    KillOne();
    Play(0.2f);
    EXPECT_EQ(controller.GetInPlayCount(), 0u);
}

TEST_F(Spawners, RecordsAreReadAndWrittenAgain)
{
    SpawnPoint &point = AddPoint(kFirstPoint, {5, 0, 0});
    AddPoint(kSecondPoint, {-5, 0, 0});
    point.mTemplates.GrowAndAppend({.mBlueprintName = kDrudge, .mBlueprintCategory = kActorCategory, .mStance = 3});
    SpawnController &controller = AddController({.mMaxInPlay = 2, .mMaxToSpawn = 9});
    controller.mLimits[3].mMaxInPlay = 7;
    Play(0.5f);
    ASSERT_EQ(controller.GetInPlayCount(), 2u);
    ExpectSameAgain(point);
    ExpectSameAgain(controller);
}

TEST_F(Spawners, TheNextInTurnComesAlsoAfterACheckpoint)
{
    AddPoint(kFirstPoint, {5, 0, 0});
    SpawnController &controller = AddController({.mMaxInPlay = 1, .mMaxToSpawn = 4});
    controller.mTemplates.GrowAndAppend({.mBlueprintName = kLimping, .mBlueprintCategory = kActorCategory});
    controller.mTemplateChooser.SetKind(SpawnChooser::InTurn);
    for (const NameHash whom : {kDrudge, kLimping, kDrudge, kLimping})
    {
        const std::vector<u8> record = SaveSpawner(controller);
        MemoryStream stream(record.data(), u32(record.size()));
        controller.mTemplateChooser = {}; // as that of a new controller
        controller.Read(stream);
        Play(0.2f);
        const Actor *last = nullptr;
        for (const Actor *actor : GetActors())
        {
            last = actor->GetHealth() > 0 ? actor : last;
        }
        ASSERT_TRUE(last);
        EXPECT_EQ(last->mBlueprintName, whom);
        KillOne();
    }
}

TEST_F(Spawners, ChoosersGiveWhatTheyPromise)
{
    const f32 weights[] = {1, 0, 3, 1};
    SpawnChooser chooser;
    for (const u32 kind : {SpawnChooser::Shuffled, SpawnChooser::InTurn})
    {
        chooser.SetKind(kind);
        for (u32 round = 0; round < 3; ++round)
        {
            std::set<i32> chosen;
            for (u32 i = 0; i < 3; ++i)
            {
                chosen.insert(chooser.Choose(weights));
            }
            EXPECT_EQ(chosen, (std::set<i32>{0, 2, 3}));
        }
    }
    chooser.SetKind(SpawnChooser::ByWeight);
    u32 counts[4] = {};
    for (u32 i = 0; i < 1000; ++i)
    {
        ++counts[chooser.Choose(weights)];
    }
    EXPECT_EQ(counts[1], 0u);
    EXPECT_NEAR(counts[2], 600, 80);
    const f32 nothing[] = {0, 0};
    EXPECT_EQ(chooser.Choose(nothing), -1);
    chooser.SetKind(7);
    EXPECT_EQ(chooser.Choose(weights), -1);
}

TEST_F(Spawners, AbsurdLimitsDontFillTheLevel)
{
    AddPoint(kFirstPoint, {0, 0, 0});
    SpawnController &controller = AddController({.mMaxInPlay = 0x7FFFFFFF, .mSpawnsPerStep = 0x7FFFFFFF});
    RunFrames(2, kFrame);
    EXPECT_LE(GetActors().GetCount(), 256u);
    controller.mLimits[0] = {.mMaxInPlay = i32(0x80000000), .mSpawnsPerStep = 1};
    RunFrames(2, kFrame);
}
}
