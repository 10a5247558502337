// Friends who fight. What one of them shoots, throws, takes and carries, and what happens to him, must be the same on
// all machines.

#include "data/fort/fort_plan.h"
#include "entity/core/entity_lists.h"
#include "entity/messages/message_router.h"
#include "game/characters/game_statistics.h"
#include "game/characters/loadout.h"
#include "game/objects/containers/container_client.h"
#include "game/objects/explosion.h"
#include "game/objects/model_client_object.h"
#include "game/objects/pickup.h"
#include "game/objects/projectile.h"
#include "game/triggers/interaction_trigger.h"
#include "game/weapons/firearm.h"
#include "physics/collision/volume_shapes.h"
#include "play/game_settings.h"
#include "render/core/view.h"
#include "tests/together/friends.h"

#include <algorithm>

namespace Kovra
{
namespace
{
/// Adds one of the dead, who stands still.
EntityId AddTarget(Program &host, const Vector3 &place)
{
    return host.Ask(
        [place](GameDriver &)
        {
            Actor &target = AddEnemy("Drudge", place);
            target.SetAiPaused(true);
            return target.GetId();
        });
}

bool IsDead(Program &program, EntityId id)
{
    return program.Ask(
        [id](GameDriver &)
        {
            const ActorClient *client = FindActorClient(id);
            return !client || client->GetHealth() <= 0;
        });
}

bool HasWeapon(GameDriver &)
{
    return FindLocalPlayerActor()->mItems.FindItem(kWeaponGroup, HashName("submachine_gun"));
}
}

TEST_F(Together, GuestsShootTheDead)
{
    Begin(2);
    Put(1, kYard, kNorth);
    ExpectSameWorld("at the start");
    // From the hip, shots miss by up to 4 degrees. At this distance each of them hits him, and no lamp post.
    const EntityId drudge = AddTarget(Host(), kYard + kNorth * 4);
    mParty->Wait(0.5f);
    for (u32 shots = 0; shots < 4 && !IsDead(Guest(), drudge); ++shots)
    {
        Guest().Do(
            [drudge](GameDriver &)
            {
                const Vector3 chest = FindActorClient(drudge)->GetPosition() + kWorldUp * 1.2f;
                FindLocalPlayerActor()->GetCharacterCamera()->SetCameraLookDirection(
                    Normalised(chest - GetCurrentView().mPosition));
            });
        mParty->Wait(0.3f);
        Click(1);
        mParty->Wait(1.2f);
    }
    EXPECT_TRUE(IsDead(Host(), drudge));
    EXPECT_TRUE(IsDead(Guest(), drudge));
    const auto countKills = [](GameDriver &) { return GetGameStats().mCounters[u32(Statistic::Kills)]; };
    EXPECT_EQ(Guest().Ask(countKills), 1u);
    EXPECT_EQ(Host().Ask(countKills), 0u);
    TakePictures("shot");
    Hold(1, 'R', 0.1f);
    mParty->Wait(4); // loading takes three: others hear of his rounds when it is over
    ExpectSameWorld("after loading");
    ExpectSilence();
}

/// The host believes each hit that the guest's machine has seen: on somebody who stands, who runs, and from a mounted
/// gun.
TEST_F(Together, HitsCountOverABadLine)
{
    static u32 sSeen, sCounted;
    static decltype(gMessageHooks.mSendToHost) sSendToHost;
    static decltype(gMessageHooks.mSendToAllClients) sSendToAllClients;
    Begin(2);
    for (u32 i = 0; i < 2; ++i)
    {
        Get(i).Do(
            [i](GameDriver &)
            {
                SetWire({.mDelay = 0.2f, .mLoss = 0.05f}, i + 1);
                gGameSettings.mOptions.mFriendlyFire = true;
            });
    }
    Guest().Do(
        [](GameDriver &)
        {
            sSendToHost = gMessageHooks.mSendToHost;
            gMessageHooks.mSendToHost = [](const EntityMessage &message)
            {
                sSeen += message.mId == MessageId::PackedDamage;
                sSendToHost(message);
            };
        });
    Host().Do(
        [](GameDriver &)
        {
            sSendToAllClients = gMessageHooks.mSendToAllClients;
            gMessageHooks.mSendToAllClients = [](const EntityMessage &message)
            {
                sCounted += message.mId == MessageId::PackedDamageTaken;
                sSendToAllClients(message);
            };
        });
    const auto aimAt = [&](EntityId target, bool fires)
    {
        Guest().Do(
            [=](GameDriver &)
            {
                const Vector3 chest = FindActorClient(target)->GetPosition() + kWorldUp * 1.2f;
                FindLocalPlayerActor()->GetCharacterCamera()->SetCameraLookDirection(
                    Normalised(chest - GetCurrentView().mPosition));
                FeedMouseButton(0, fires);
            });
        mParty->Frame();
    };
    const auto shoot = [&](const char *at, bool runs, u32 least)
    {
        for (u32 frame = 0; frame < 240; ++frame)
        {
            Host().Do(
                [runs, frame](GameDriver &)
                {
                    FindActor(FindLocalCharacter())->SetHealth(1000);
                    FeedKey(frame / 30 % 2 == 0 ? 'W' : 'S', runs);
                    FeedKey(frame / 30 % 2 == 0 ? 'S' : 'W', false);
                });
            aimAt(mCharacters[0], frame % 20 < 18);
        }
        Guest().Do([](GameDriver &) { FeedMouseButton(0, false); });
        Host().Do(
            [](GameDriver &)
            {
                FeedKey('W', false);
                FeedKey('S', false);
            });
        mParty->Wait(3);
        const u32 seen = Guest().Ask([](GameDriver &) { return std::exchange(sSeen, 0); });
        EXPECT_GE(seen, least) << at;
        EXPECT_EQ(Host().Ask([](GameDriver &) { return std::exchange(sCounted, 0); }), seen) << at;
    };
    Put(0, kYard + kNorth * 5 + kEast * -4, kEast);
    Put(1, kYard, kNorth);
    Hold(1, '3', 0.1f);
    mParty->Wait(2);
    shoot("at somebody who stands", false, 3);
    shoot("at a runner", true, 3);
    Put(0, {0, 0, -32}, kNorth);
    Put(1, kFortGunner + Vector3{0, 0, 0.8f}, kSouth);
    Hold(1, 'E', 0.1f);
    mParty->Wait(2);
    shoot("from a mounted gun", false, 15);

    // He hears late what his bullets have done, but gets points for each of the dead.
    const auto getScore = [](GameDriver &) { return GetGameStats().mCounters[u32(Statistic::Score)]; };
    for (u32 i = 0; i < 5; ++i)
    {
        const EntityId drudge = AddTarget(Host(), {0, 0, -26 - static_cast<f32>(i)});
        mParty->Wait(1);
        const u32 before = Guest().Ask(getScore);
        for (u32 frame = 0; frame < 300 && !IsDead(Guest(), drudge); ++frame) // he may have to load
        {
            aimAt(drudge, frame > 20);
        }
        aimAt(drudge, false);
        mParty->Wait(2);
        EXPECT_TRUE(IsDead(Host(), drudge));
        EXPECT_GT(Guest().Ask(getScore), before) << i;
    }
    ExpectSilence();
}

TEST_F(Together, GuestsThrowGrenades)
{
    Begin(2);
    Put(1, kYard, kNorth);
    const EntityId drudge = AddTarget(Host(), kYard + kNorth * 11);
    Hold(1, '4', 0.1f);
    mParty->Wait(0.3f);
    Hold(1, 'G', 1);
    const auto getPlace = [](GameDriver &)
    {
        for (const ClientObject *object : WalkClientObjects())
        {
            if (object->GetClassId() == GenericProjectile::kClass)
            {
                return FindModelClientObject(object->GetId())->GetPosition();
            }
        }
        return Vector3();
    };
    f32 longest = 0; // metres in a frame; it flies half a metre
    Vector3 before = Guest().Ask(getPlace);
    for (u32 frame = 0; frame < 20; ++frame)
    {
        mParty->Frame();
        const Vector3 place = Guest().Ask(getPlace);
        longest = std::max(longest, Length3(place - before));
        before = place;
    }
    EXPECT_LT(longest, 1.5f) << "it leaps from his hand";
    EXPECT_GT(before.z, kYard.z + 2);
    TakePictures("grenade");
    EXPECT_FALSE(IsDead(Host(), drudge));
    EXPECT_TRUE(mParty->WaitUntil([&] { return IsDead(Host(), drudge); }));
    mParty->Wait(0.5f);
    EXPECT_TRUE(IsDead(Guest(), drudge));
    TakePictures("grenade_blast");
    ExpectSameWorld("after the blast");
    ExpectSilence();
}

TEST_F(Together, GuestsLayMines)
{
    Begin(2);
    Put(1, kYard, kNorth);
    Hold(1, '5', 0.1f);
    mParty->Wait(0.3f);
    Hold(1, 'G', 1.8f);
    mParty->Wait(1.5f);
    ExpectSameWorld("it lies there");
    TakePictures("mine");
    Put(1, kYard + kSouth * 6, kNorth);
    const EntityId drudge = AddTarget(Host(), kYard + kNorth * 0.8f);
    mParty->Wait(0.5f);
    EXPECT_TRUE(IsDead(Host(), drudge));
    EXPECT_TRUE(IsDead(Guest(), drudge));
    ExpectSameWorld("after the blast");
    ExpectSilence();
}

TEST_F(Together, GuestsTakeWeaponsAndChangeThem)
{
    Begin(2);
    Put(1, kYard, kNorth);
    Host().Do(
        [](GameDriver &)
        {
            EXPECT_TRUE(
                SpawnPickup({.mBlueprint = HashName("submachine_gun"), .mPosition = kYard + kWorldUp * 0.5f + kNorth}));
        });
    mParty->Wait(1);
    ExpectSameWorld("it lies there");
    Hold(1, 'E', 0.5f);
    mParty->Wait(0.5f);
    EXPECT_TRUE(Guest().Ask(HasWeapon));
    for (const char key : {'3', '2'})
    {
        Hold(1, key, 0.1f);
        mParty->Wait(1.5f);
        Click(1);
        mParty->Wait(0.5f);
        ExpectSameWorld("another one in his hands");
    }
    ExpectSilence();
}

/// Both press the key in the same frame. Whoever gets the pickup, all machines agree on it.
TEST_F(Together, OneGetsWhatTwoReachFor)
{
    Begin(2);
    const auto bothPress = [&]
    {
        for (const u32 who : {1u, 0u})
        {
            Get(who).Do([](GameDriver &) { FeedKey('E', true); });
        }
        mParty->Wait(0.4f);
        for (const u32 who : {1u, 0u})
        {
            Get(who).Do([](GameDriver &) { FeedKey('E', false); });
        }
        mParty->Wait(1);
    };
    Put(0, kYard + Vector3{-0.6f, 0, 0}, kNorth);
    Put(1, kYard + Vector3{0.6f, 0, 0}, kNorth);
    const EntityId lever = Host().Ask(
        [](GameDriver &)
        {
            auto &trigger = *new InteractionTrigger(kNoEntity);
            trigger.mVolume.AddShape(new VolumeSphere(kYard, 2));
            trigger.mTriggerFlags &= ~u32(VolumeTriggerBase::DisabledWhenUntriggered);
            trigger.ReapplyState();
            trigger.ReplicateState(kNoEntity, true);
            return trigger.GetId();
        });
    mParty->Wait(0.5f);
    const auto isInUse = [&](u32 who)
    {
        return Get(who).Ask([lever](GameDriver &)
                            { return GetInteractionTriggerClients().FindClassInstance(lever)->IsInUse(); });
    };
    bothPress();
    EXPECT_TRUE(isInUse(0) && isInUse(1));
    const EntityId user = Host().Ask(
        [lever](GameDriver &) { return static_cast<const InteractionTrigger *>(FindEntity(lever))->mInteractor; });
    const u32 winner = user == mCharacters[1];
    Put(1 - winner, kYard + kSouth * 5, kNorth);
    EXPECT_TRUE(isInUse(0) && isInUse(1)) << "who hasn't got it may go";
    Put(winner, kYard + kSouth * 7, kNorth);
    EXPECT_FALSE(isInUse(0) || isInUse(1));
    Host().Do([lever](GameDriver &) { DestroyEntityAndNotify(*FindEntity(lever)); });

    Put(0, kYard + Vector3{-0.6f, 0, 0}, kNorth);
    Put(1, kYard + Vector3{0.6f, 0, 0}, kNorth);
    Host().Do(
        [](GameDriver &)
        {
            EXPECT_TRUE(SpawnPickup(
                {.mBlueprint = HashName("submachine_gun"), .mPosition = kYard + kWorldUp * 0.5f + kNorth * 0.7f}));
        });
    mParty->Wait(1);
    bothPress();
    EXPECT_EQ(Host().Ask(HasWeapon) + Guest().Ask(HasWeapon), 1);
    ExpectSameWorld("one has the weapon");

    Put(0, kFortGunner + Vector3{-0.4f, 0, 0.9f}, kSouth);
    Put(1, kFortGunner + Vector3{0.4f, 0, 0.9f}, kSouth);
    bothPress();
    mParty->Wait(1.5f);
    EXPECT_EQ((See(0, 0).mTurret != kNoEntity) + (See(1, 1).mTurret != kNoEntity), 1);
    constexpr f32 kShove = 0.2f; // metres: they stand side by side, and each machine pushes them apart by itself
    ExpectSameSight(0, "one mans the gun", kShove);
    ExpectSameSight(1, "one mans the gun", kShove);
    ExpectSameWorld("one mans the gun");
    ExpectSilence();
}

TEST_F(Together, GuestsSearchAndCarryTheDead)
{
    Begin(2);
    Put(0, kYard + Vector3{-2, 0, 2}, {1, 0, 0});
    Put(1, kYard, kNorth);
    const EntityId drudge = AddTarget(Host(), kYard + kNorth * 1.2f);
    Host().Do([drudge](GameDriver &) { FindActor(drudge)->Kill(); });
    mParty->Wait(2);
    Hold(1, 'E', 0.3f);
    mParty->Wait(3);
    ExpectSameWorld("searched");
    Hold(1, 'E', 0.3f);
    mParty->Wait(2.5f);
    const auto isCarried = [drudge](GameDriver &)
    {
        const ActorClient *body = FindActorClient(drudge);
        return body && body->FindBearer();
    };
    EXPECT_TRUE(Host().Ask(isCarried));
    EXPECT_TRUE(Guest().Ask(isCarried));
    TakePictures("carry");
    ExpectSameWorld("on his shoulder");
    Host().Do([](GameDriver &) { EXPECT_TRUE(SaveCheckpoint()); });
    Hold(1, 'E', 0.3f);
    mParty->Wait(2.5f);
    EXPECT_FALSE(Host().Ask(isCarried));
    EXPECT_FALSE(Guest().Ask(isCarried));
    ExpectSameWorld("put down");

    // When the checkpoint is restored, he has dropped it. It falls where he stands.
    Host().Do([](GameDriver &) { RequestLevelRestart(true); });
    mParty->Wait(0.5f);
    const auto isPlaying = [](GameDriver &) { return GetLevelState() == LevelState::Play; };
    ASSERT_TRUE(mParty->WaitUntil([&] { return Host().Ask(isPlaying) && Guest().Ask(isPlaying); }));
    const Vector3 place = Guest().Ask([drudge](GameDriver &) { return FindActorClient(drudge)->GetPosition(); });
    EXPECT_LT(Length3(place - See(1, 1).mPlace), 1.5f);
    ExpectSilence();
}

/// A player who has died respawns beside his friends, with the loadout that he has chosen meanwhile.
TEST_F(Together, FriendsDieAndComeBack)
{
    Begin(2);
    Guest().Do(
        [](GameDriver &)
        {
            Loadout loadout = GetDefaultLoadout();
            loadout.mWeapons[static_cast<u32>(LoadoutPlace::Second)] = HashName("submachine_gun");
            NoteFoundWeapon(HashName("submachine_gun"));
            ChooseLoadout(loadout);
        });
    constexpr Vector3 kBehindGate = {0, 0, -12.5f}; // once all are there they are in
    Put(0, kBehindGate + Vector3{1, 0, 0}, kNorth);
    Put(1, kBehindGate, kNorth);
    for (const u32 victim : {1u, 0u})
    {
        const EntityId before = mCharacters[victim];
        Host().Do([before](GameDriver &) { FindActor(before)->Kill(); });
        EXPECT_TRUE(mParty->WaitUntil(
            [&]
            {
                mCharacters[victim] = Get(victim).Ask([](GameDriver &) { return FindLocalCharacter(); });
                return mCharacters[victim] != before && mCharacters[victim] != kNoEntity;
            }));
        mParty->Wait(1);
        TakePictures(victim == 1 ? "back" : "host_back");
        EXPECT_LT(Length3(See(0, victim).mPlace - kBehindGate), 3);
        Hold(victim, 'W', 0.5f);
        mParty->Wait(0.5f);
        ExpectSameSight(victim, "back");
        ExpectSameWorld("back");
    }
    EXPECT_GT(Length3(See(0, 0).mPlace - See(0, 1).mPlace), 0.6f);
    EXPECT_TRUE(Guest().Ask(HasWeapon));
    EXPECT_FALSE(Host().Ask(HasWeapon));
    ExpectSilence();
}

/// Breaks everything within a shot's reach at once. Splinters of glass take longer to come to rest.
TEST_F(Together, WhatBreaksIsBrokenForAll)
{
    constexpr EntityId kFirstPane = 2700;
    Begin(2);
    Put(1, kYard, kNorth);
    Host().Do(
        [](GameDriver &)
        {
            for (const ContainerClient *container : GetContainerClients())
            {
                if (container->GetId() < kFirstPane && Length3(container->GetPosition() - kYard) < 40)
                {
                    SendDamageEvent(MakeDamageEvent(kBlastDamage, container->GetId(), 1000));
                }
            }
        });
    mParty->Wait(4);
    ExpectSameWorld("after the blast");
    TakePictures("broken");

    // The guest pushes the remains of the gate's wings aside, and they lie at the same place for everybody.
    constexpr Vector3 kBehindWing = {-1.9f, 0, -10.6f};
    Put(1, kBehindWing, kSouth);
    Hold(1, 'W', 0.9f);
    EXPECT_GT(Length3(See(1, 1).mPlace - kBehindWing), 1.7f);
    mParty->Wait(1.5f);
    ExpectSameWorld("pushed aside");
    TakePictures("pushed");
    ExpectSilence();
}
}
