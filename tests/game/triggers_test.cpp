// The game's triggers, set off by players, characters and the state of the game.

#include "entity/classes/places/start_point.h"
#include "entity/classes/triggers/volume_trigger.h"
#include "game/characters/guest_requests.h"
#include "game/characters/player_info.h"
#include "game/characters/player_spawn.h"
#include "game/match/tags.h"
#include "game/moves/player/airlock_constraint.h"
#include "game/objects/damage_volume.h"
#include "game/objects/pickup.h"
#include "game/objects/pickup_records.h"
#include "game/objects/volume_occupants.h"
#include "game/triggers/interaction_trigger.h"
#include "game/triggers/level_triggers.h"
#include "play/game_settings.h"
#include "tests/entity/record_checks.h"
#include "tests/game/character_fixture.h"

namespace Kovra
{
namespace
{
class GameTriggers : public CharacterTest
{
protected:
    static constexpr u32 Mode(u32 mode) { return 1u << mode; }

    template <class T>
    static T &AddTrigger(f32 radius = 2)
    {
        auto &trigger = *new T(kNoEntity);
        if constexpr (std::is_base_of_v<VolumeTriggerBase, T>)
        {
            trigger.mVolume.AddShape(new VolumeSphere({0, -1, 0}, radius));
            trigger.mTriggerFlags &= ~u32(VolumeTriggerBase::DisabledWhenUntriggered);
        }
        const EventLinkRef links[] = {{EventTriggered, 0},
                                      {EventUntriggered, 1},
                                      {SearchTrigger::EventSearchBegun, 2},
                                      {SearchTrigger::EventSearchEnded, 3},
                                      {PlayerCountTrigger::EventOnePlayer, 4},
                                      {PlayerCountTrigger::EventOnePlayer + 1, 5}};
        EXPECT_TRUE(trigger.SetEventLinks(links));
        trigger.ReapplyState();
        trigger.ReplicateState(kNoEntity, true);
        return trigger;
    }
};
}

TEST_F(GameTriggers, VolumesFindWhomTheyLookFor)
{
    auto &trigger = AddTrigger<VolumeTrigger>();
    const auto select = [&](u32 modes)
    {
        trigger.mModes = modes;
        return SelectVolumeEntity(trigger);
    };
    const auto count = [&](u32 modes)
    {
        trigger.mModes = modes;
        return CountVolumeEntities(trigger);
    };
    EXPECT_EQ(select(0xFFE), kNoEntity);
    EXPECT_EQ(count(0xFFE), 0u);

    Actor &first = AddCharacter(kFirstPlayer, {1, 0, 0});
    Actor &second = AddCharacter(kSecondPlayer, {9, 0, 0});
    Actor &enemy = AddCharacter(kNoEntity, {0, 0, 1});
    trigger.mTarget = enemy.GetId();
    EXPECT_EQ(select(Mode(1)), first.GetId());
    EXPECT_EQ(select(Mode(5)), first.GetId());
    EXPECT_EQ(select(Mode(6)), kNoEntity);
    EXPECT_EQ(select(Mode(9)), enemy.GetId());
    EXPECT_EQ(select(Mode(3)), enemy.GetId());
    EXPECT_EQ(count(Mode(2)), 2u);
    EXPECT_EQ(select(Mode(4) | Mode(9)), kNoEntity) << "one player is missing, and that ends it";
    EXPECT_EQ(select(Mode(4)), kNoEntity);

    second.SetHealth(0);
    EXPECT_EQ(select(Mode(4)), kNoEntity);
    EXPECT_EQ(select(Mode(11)), kAllPlayers) << "the dead needn't come";
    second.SetTransform({-1, 0, 0}, {}, false);
    EXPECT_EQ(select(Mode(4)), kAllPlayers);
    EXPECT_EQ(count(Mode(4)), 2u);
    EXPECT_EQ(select(Mode(6)), second.GetId()) << "a dead player is still there";
    trigger.mFilter = enemy.GetId();
    EXPECT_EQ(select(Mode(0)), enemy.GetId());
    enemy.SetHealth(0);
    EXPECT_EQ(select(Mode(9)), kNoEntity);
    EXPECT_EQ(select(Mode(0)), kNoEntity);
}

TEST_F(GameTriggers, SearchesTakeTheirTime)
{
    LoadNumberedLinks(6);
    auto &search = AddTrigger<SearchTrigger>();
    search.mSearch = {.mSeconds = 2, .mGivesPart = true};
    search.ReplicateState(kNoEntity, true);
    Actor &actor = AddCharacter(kNoEntity, {1, 0, 0});
    ActorClient &player = *actor.FindClient();
    const auto hold = [&](f32 seconds, bool isHeld = true)
    {
        gFrameTimer.mScaledFrameTime = seconds;
        return UseTriggers(player, false, isHeld);
    };
    EXPECT_EQ(hold(1, false).mTrigger, search.GetId());
    EXPECT_EQ(TakeHeard(), "");
    EXPECT_EQ(hold(1.5f).mProgress, 0.75f);
    EXPECT_EQ(TakeHeard(), "2 ");
    EXPECT_EQ(search.GetSearcher(), actor.GetId());
    EXPECT_FALSE(hold(0.1f, false).mIsSearching) << "let go too early";
    EXPECT_EQ(TakeHeard(), "3 ");
    EXPECT_EQ(search.GetSearcher(), kNoEntity);

    hold(1);
    for (const bool isHeld : {true, false}) // while he aims
    {
        ForgetTriggerOffer(player, isHeld);
        EXPECT_EQ(search.GetSearcher(), isHeld ? actor.GetId() : kNoEntity);
    }
    EXPECT_EQ(TakeHeard(), "2 3 ");

    Actor &dying = AddCharacter(kNoEntity, {0, 0, 1});
    Send(search.GetId(), MessageId::SearchBegins, WordPayload{dying.GetId()});
    EXPECT_EQ(search.GetSearcher(), dying.GetId());
    dying.SetHealth(0);
    RunFrames(2, 0.1f);
    EXPECT_EQ(search.GetSearcher(), kNoEntity) << "the dead let go";
    EXPECT_EQ(TakeHeard(), "2 3 ");

    hold(1);
    Send(search.GetId(), MessageId::SearchBegins, WordPayload{AddCharacter(kNoEntity, {0, 0, 1}).GetId()});
    EXPECT_EQ(search.GetSearcher(), actor.GetId()) << "only one at a time";
    hold(1.1f);
    Send(search.GetId(), MessageId::Trigger, WordPayload{actor.GetId()});
    EXPECT_EQ(TakeHeard(), "2 0 ");
    EXPECT_TRUE(actor.mFlags.mParts == 1 && player.mFlags.mCarriesPart);
    EXPECT_EQ(hold(1, false).mTrigger, kNoEntity) << "it is used up";

    // A player who carries something can't search elsewhere, but can put it down.
    Send(search.GetId(), MessageId::Destroy);
    auto &other = AddTrigger<SearchTrigger>();
    EXPECT_TRUE(hold(1).mHasHandsFull);
    EXPECT_EQ(other.GetSearcher(), kNoEntity);
    other.mSearch.mTakesPart = true;
    other.ReplicateState(kNoEntity, true);
    EXPECT_TRUE(hold(1).mIsSearching);
    hold(0, false);
    player.mFlags.mCarriesPart = false;
    EXPECT_TRUE(hold(1).mLacksPart);
    player.SetTransform({9, 0, 0}, {});
    EXPECT_EQ(hold(1).mTrigger, kNoEntity);
}

/// The level needs the part. When its carrier leaves the game, the nearest player gets it.
TEST_F(GameTriggers, WhatIsCarriedOutlivesWhoCarriesIt)
{
    const StartPoint place(kNoEntity);
    constexpr EntityId kNearPlayer = kSecondPlayer + 1;
    const auto countParts = [](EntityId player) { return u32(FindActor(FindPlayerCharacter(player))->mFlags.mParts); };
    ASSERT_TRUE(CreatePlayerCharacter(kFirstPlayer, place, {500, 0, 0}));
    ASSERT_TRUE(CreatePlayerCharacter(kNearPlayer, place, {}));
    ASSERT_TRUE(CreatePlayerCharacter(kSecondPlayer, place, {}));
    Actor &carrier = *FindActor(FindPlayerCharacter(kSecondPlayer));
    carrier.mFlags.mParts = 1;
    carrier.SetHealth(0);
    ASSERT_TRUE(CreatePlayerCharacter(kSecondPlayer, place, {}));
    EXPECT_EQ(countParts(kSecondPlayer), 1u);
    const i32 machine = AddMachine(1);
    ASSERT_TRUE(AddPlayerToMachine(kSecondPlayer, machine));
    LoadBlueprints(kPickupCategory, {{kTagPickup, 0, {}}});
    gGameSettings.mMode = GameMode::TagHarvest;
    FindPlayerRecord(kSecondPlayer)->mScore.mOfModes[u32(ModeCounter::TagsInHand)] = 3;
    DismissMachine(machine);
    gGameSettings.mMode = GameMode::Solo;
    EXPECT_EQ(countParts(kNearPlayer), 1u);
    ASSERT_EQ(GetPickups().GetCount(), 1u) << "the tags that he has collected lie where he stood";
    EXPECT_EQ((*GetPickups().begin())->GetContent().mQuantity, 3);
}

/// A player who stood at the lever when the game was saved frees it when he leaves, as usual.
TEST_F(GameTriggers, LeversRememberWhoUsesThem)
{
    Actor &actor = AddCharacter(kFirstPlayer, {1, 0, 0});
    ActorClient &player = *actor.FindClient();
    player.mFlags.mIsPlayerControlled = true;
    auto &lever = AddTrigger<InteractionTrigger>();
    Send(lever.GetId(), MessageId::Trigger, WordPayload{actor.GetId()});
    ASSERT_TRUE(lever.IsTriggered());
    MemoryStream record;
    lever.Write(record);
    Send(lever.GetId(), MessageId::Destroy);
    FlushDestroyQueue();

    auto &again = *new InteractionTrigger(kNoEntity);
    MemoryStream stream(record.GetData());
    again.Read(stream);
    again.ReapplyState();
    again.ReplicateState(kNoEntity, true);
    const InteractionTriggerClient *client = GetInteractionTriggerClients().FindClassInstance(again.GetId());
    ASSERT_TRUE(client);
    EXPECT_TRUE(client->IsInUse());
    Play(0.2f);
    EXPECT_TRUE(client->IsInUse());
    actor.SetTransform({9, 0, 0}, {}, true);
    player.SetTransform({9, 0, 0}, {});
    Play(0.2f);
    EXPECT_FALSE(client->IsInUse());
    EXPECT_FALSE(again.IsTriggered());
}

TEST_F(GameTriggers, LeversComeFreeWhenWhoDiedThereComesBack)
{
    const StartPoint place(kNoEntity);
    ASSERT_TRUE(CreatePlayerCharacter(kFirstPlayer, place, {}));
    Actor &actor = *FindActor(FindPlayerCharacter(kFirstPlayer));
    auto &lever = AddTrigger<InteractionTrigger>();
    Send(lever.GetId(), MessageId::Trigger, WordPayload{actor.GetId()});
    ASSERT_TRUE(lever.IsTriggered());
    actor.SetHealth(0);
    Play(0.2f);
    ASSERT_TRUE(CreatePlayerCharacter(kFirstPlayer, place, {}));
    Play(0.2f);
    EXPECT_FALSE(lever.IsTriggered());
}

TEST_F(GameTriggers, AirlocksWaitForAll)
{
    LoadNumberedLinks(6);
    auto &airlock = AddTrigger<Airlock>();
    const AirlockClient *client = GetAirlockClients().FindClassInstance(airlock.GetId());
    ASSERT_TRUE(client);
    Play(kFrame);
    EXPECT_EQ(TakeHeard(), "") << "nobody plays";
    AddCharacter(kFirstPlayer, {1, 0, 0});
    Actor &second = AddCharacter(kSecondPlayer, {9, 0, 0});
    Play(kFrame);
    EXPECT_EQ(TakeHeard(), "");
    EXPECT_EQ(client->GetDirection().z, 1);
    second.SetTransform({-1, 0, 0}, {}, false);
    Play(kFrame);
    EXPECT_EQ(TakeHeard(), "0 ");
    EXPECT_TRUE(client->IsUsed());
    EXPECT_EQ(client->GetDirection().z, -1) << "no way back";
    Play(1);
    EXPECT_EQ(TakeHeard(), "");
}

TEST_F(GameTriggers, AirlocksHoldPlayersBack)
{
    auto &airlock = AddTrigger<Airlock>(5);
    AddCharacter(kFirstPlayer);
    Actor &second = AddCharacter(kSecondPlayer, {0, 0, 20});
    Play(kFrame);
    ClearAirlockBlock();
    Vector3 stick;
    bool sprints = true;
    const auto go = [&](f32 z, const Vector3 &way)
    {
        stick = way;
        sprints = true;
        return ApplyAirlockConstraint({0, 0, z}, {}, stick, sprints);
    };
    const Vector3 ahead = {0, 0, 1};
    EXPECT_EQ(go(0, ahead), 3);
    EXPECT_FALSE(sprints);
    EXPECT_GT(gTimeInLockedAirlock, 0);
    EXPECT_EQ(go(3, ahead), 1) << "he slows down before the closed side";
    EXPECT_EQ(go(3, -ahead), 3);
    EXPECT_EQ(go(4.3f, ahead), 0);
    EXPECT_TRUE(gAirlockBlock.mIsBlocked);
    EXPECT_EQ(gAirlockBlock.mNormal.z, -1);
    EXPECT_EQ(go(4.3f, {1, 0, 0}), 1) << "along it, at a walk";
    EXPECT_EQ(go(4.8f, {}), 1);
    EXPECT_LT(stick.z, -0.9f) << "he is led back";
    EXPECT_EQ(go(6, -ahead), 3) << "in he may from anywhere";
    EXPECT_TRUE(sprints);
    EXPECT_EQ(gTimeInLockedAirlock, 0);
    EXPECT_TRUE(IsCutOffByAirlock({0, 0, 4}, {0, 0, 6})) << "nor does he vault out of it";
    EXPECT_FALSE(IsCutOffByAirlock({0, 0, 4}, {0, 0, 2}));
    EXPECT_FALSE(IsCutOffByAirlock({0, 0, 6}, {0, 0, 4}));

    second.SetTransform({0, 0, 1}, {}, false);
    Play(kFrame);
    EXPECT_EQ(go(4.3f, ahead), 3) << "all are there";
    EXPECT_EQ(go(-4.3f, -ahead), 0) << "and the way back is closed";

    airlock.mIsSealed = true;
    airlock.ReplicateState(kNoEntity, true);
    EXPECT_TRUE(IsCutOffByAirlock({0, 0, -6}, {0, 0, -4}));
    EXPECT_FALSE(IsCutOffByAirlock({0, 0, -6}, {0, 0, -8}));
    EXPECT_EQ(go(-9, ahead), 3);
    EXPECT_EQ(go(-6.5f, ahead), 1);
    EXPECT_EQ(go(-5.2f, ahead), 0);
    EXPECT_EQ(go(-3, ahead), 1);
    EXPECT_LT(stick.z, -0.9f) << "out of it";
}

TEST_F(GameTriggers, KnowHowTheGameIsPlayed)
{
    LoadNumberedLinks(6);
    gGameSettings.mOptions.mBulletDrop = false;
    const std::pair<u32, const char *> cases[] = {{0, "0 "},
                                                  {StateTrigger::InCampaign, "0 "},
                                                  {StateTrigger::InCoop, ""},
                                                  {StateTrigger::InAdversarial, ""},
                                                  {StateTrigger::WithBulletDrop, ""},
                                                  {StateTrigger::FirstRules << 1, ""}}; // there are no rules
    for (const auto &[conditions, heard] : cases)
    {
        auto &trigger = AddTrigger<StateTrigger>();
        trigger.mConditions = conditions;
        RunFrames(2, kFrame);
        EXPECT_EQ(TakeHeard(), heard) << conditions;
        EXPECT_EQ(trigger.IsActive(), conditions == StateTrigger::FirstRules << 1) << conditions;
        trigger.SetEntityEnabled(false);
    }
    auto &count = AddTrigger<PlayerCountTrigger>();
    AddCharacter(kFirstPlayer);
    AddCharacter(kSecondPlayer);
    Send(count.GetId(), MessageId::Trigger);
    EXPECT_EQ(TakeHeard(), "0 4 ") << "a campaign is one player's";
    gGameSettings.mIsCampaign = false;
    Send(count.GetId(), MessageId::Trigger);
    EXPECT_EQ(TakeHeard(), "0 5 ");
}

TEST_F(GameTriggers, VolumesHurt)
{
    auto &volume = *new MultiDamageVolume(kNoEntity);
    volume.mVolume.AddShape(new VolumeSphere({0, -1, 0}, 2));
    volume.mDamage = 10;
    volume.mDamageType = kBullet;
    volume.ReapplyState();
    PhysicsObject &inside = AddCrate({0, -1, 0}, BodyKind::Fixed, 100),
                  &outside = AddCrate({9, -1, 0}, BodyKind::Fixed, 100);
    Play(0.5f);
    EXPECT_EQ(inside.GetHealth(), 90);
    Play(1);
    EXPECT_EQ(inside.GetHealth(), 80) << "once a second";
    EXPECT_EQ(outside.GetHealth(), 100);
    volume.mIsInverted = true;
    Play(1);
    EXPECT_EQ(inside.GetHealth(), 80);
    EXPECT_EQ(outside.GetHealth(), 90);
    volume.mShapeFlags = MultiDamageVolume::IsLethal;
    Play(kFrame);
    EXPECT_EQ(outside.GetHealth(), 0);
    gGameSettings.mIsCampaign = false;
    AddCharacter(kSecondPlayer, {0, 0, 1});
    const Actor &fallen = AddCharacter(kFirstPlayer, {9, 0, 0});
    Play(kFrame);
    EXPECT_EQ(fallen.GetHealth(), 0) << "he doesn't wait there for his friend";
    CheckRecord(volume);
}

TEST_F(GameTriggers, ReadDamagedData)
{
    CheckRecord(AddTrigger<StateTrigger>());
    CheckRecord(AddTrigger<PlayerCountTrigger>());
    const std::initializer_list<MessageId> messages = {
        MessageId::Trigger, MessageId::Untrigger, MessageId::SearchBegins, MessageId::SearchEnds};
    const auto check = [&](auto &trigger)
    {
        CheckRecord(trigger);
        CheckMessages(trigger, messages);
    };
    check(AddTrigger<Airlock>());
    check(AddTrigger<InteractionTrigger>());
    check(AddTrigger<SearchTrigger>());
}
}
