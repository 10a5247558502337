#include "core/containers/dynamic_array.h"
#include "core/streams/bit_stream.h"
#include "entity/classes/triggers/look_at_trigger.h"
#include "entity/core/machine_table.h"
#include "game/cameras/bulletcam/bullet_cam_record.h"
#include "game/characters/actor_state.h"
#include "game/characters/damage_event.h"
#include "game/moves/framework/move_requests.h"
#include "game/objects/explosion.h"
#include "game/objects/impacts.h"
#include "game/objects/pickup.h"
#include "game/objects/projectile.h"
#include "game/objects/trap.h"
#include "game/triggers/interaction_trigger.h"
#include "game/weapons/item_definition.h"
#include "net/packets/sender_rules.h"
#include "physics/collision/volume_shapes.h"
#include "play/game_rules.h"
#include "play/level_state.h"
#include "tests/game/character_fixture.h"

#include <cstring>
#include <functional>

namespace Kovra
{
namespace
{
constexpr EntityId kFriend = 1001, kStranger = 1002; // players of two other machines
constexpr NameHash kGrenade = HashName("Grenade"), kMine = HashName("Mine"), kOurs = HashName("Ours");

/// A host with two guests. What leaves it for another machine is counted, but for the answers that a guest asks for.
class SenderRules : public CharacterTest
{
protected:
    void SetUp() override
    {
        CharacterTest::SetUp();
        using Data = BlueprintAttributeData;
        const Data thing[] = {Data::Integer(WeaponAttribute::kItemType, 7),
                              Data::Float(WeaponAttribute::kCount, 3),
                              Data::Float(WeaponAttribute::kMaximumCount, 3),
                              Data::Float(ThrownAttribute::kExplosionDamage, 60),
                              Data::Float(ThrownAttribute::kFuseTime, 2),
                              Data::Float(ThrownAttribute::kLaunchSpeed, 12)};
        Data mine[std::size(thing)];
        std::copy(std::begin(thing), std::end(thing), mine);
        mine[0] = Data::Integer(WeaponAttribute::kItemType, 8);
        LoadBlueprints(kItemCategory, {{kGrenade, 0, thing}, {kMine, 0, mine}});

        GameSetup setup;
        setup.mHostHandler = HandleGameMessage;
        setup.mClientHandler = OnGameMessageReceived;
        setup.mIsNetworked = true;
        setup.mPlayerCapacity = setup.mMachineSlots = 3;
        ASSERT_TRUE(StartNetworkGame(setup));
        gGameSettings.mIsCampaign = false;
        StartSenderRules();
        mFriend = AddMachine(1);
        mStranger = AddMachine(1);
        ASSERT_TRUE(AddPlayerToMachine(kFriend, mFriend) && AddPlayerToMachine(kStranger, mStranger));
        gMessageHooks.mSendToAllClients = [](const EntityMessage &message) { Note(message); };
        gMessageHooks.mSendToMachine = [](const EntityMessage &message, i32) { Note(message); };
        gFrameTimer.mGameClock = 10;
        sSent.clear();
    }

    static void Note(const EntityMessage &message)
    {
        if (message.mId != MessageId::CreateClient)
        {
            sSent.push_back(message.mId);
        }
    }

    /// A guest may shoot, and the others see it. He may skip a scene, and the others skip it with him.
    static bool IsHarmless(MessageId id) { return id == MessageId::PackedShotTrail || id == MessageId::SkipCutscenes; }
    static bool WasSent(MessageId id) { return std::find(sSent.begin(), sSent.end(), id) != sSent.end(); }

    /// Posts the message a second later, so that it doesn't count as part of a flood.
    static void Post(EntityMessage *message, u32 address, EntityId secondId, i32 machine)
    {
        ASSERT_NE(message, nullptr);
        gFrameTimer.mMilliseconds += 1000;
        message->mAddress = address;
        message->mSecondId = secondId;
        message->mTimeStamp = gFrameTimer.mGameClock;
        PostReceivedMessage(message, machine);
    }

    template <class T>
    static T &AddTrigger(const Vector3 &place)
    {
        auto &trigger = *new T(kNoEntity);
        trigger.mVolume.AddShape(new VolumeSphere(place, 2));
        trigger.ReapplyState();
        trigger.ReplicateState(kNoEntity, true);
        return trigger;
    }

    /// Creates the message by which the others are to see the target hit at that place.
    static EntityMessage *Show(const Actor &shooter, const Actor &target, const Vector3 &place)
    {
        BulletCamRecord record;
        record.mShooter = shooter.GetId();
        record.mSegmentCount = 1;
        record.mSegments[0] = {.mKind = BulletPathSegment::Kind::Entry,
                               .mIsTrigger = true,
                               .mTarget = target.GetId(),
                               .mTargetPosition = place};
        EntityMessage *message = CreateEntityMessage(MessageId::BulletCamRecord, kLargestBulletCamRecord);
        BitWriter writer({static_cast<u8 *>(message->mPayload), message->mPayloadSize});
        EXPECT_TRUE(WriteBulletCamRecord(writer, record));
        return message;
    }

    static std::vector<u8> SaveWorld()
    {
        MemoryStream stream;
        for (const BaseEntity *entity : WalkEntities())
        {
            entity->Write(stream);
        }
        return {stream.GetData().begin(), stream.GetData().end()};
    }

    static inline std::vector<MessageId> sSent;
    i32 mFriend = 0, mStranger = 0;
};
}

TEST_F(SenderRules, StrangersChangeNothing)
{
    Actor &victim = AddCharacter(kFriend), &enemy = AddCharacter(kNoEntity, {3, 0, 0});
    const Actor &own = AddCharacter(kStranger, {30, 0, 0});
    auto &trigger = AddTrigger<InteractionTrigger>({1, 0, 0});
    auto &search = AddTrigger<SearchTrigger>({1, 0, 0});
    PhysicsObject &crate = AddCrate({5, -1, 0}, BodyKind::Fixed);
    for (Actor *actor : {&victim, &enemy})
    {
        actor->mItems.GiveItem(kRifle);
        actor->mItems.GiveItem(kGrenade);
    }
    const std::vector<u8> before = SaveWorld();
    sSent.clear();

    std::vector<std::vector<u32>> payloads = {{}, std::vector<u32>(64)};
    for (const EntityId id : {victim.GetId(), enemy.GetId(), kFriend, kHostId})
    {
        payloads.emplace_back(64, id);
    }
    const u32 receivers[] = {victim.GetId(),
                             enemy.GetId(),
                             trigger.GetId(),
                             search.GetId(),
                             crate.GetId(),
                             kFriend,
                             kHostId,
                             ToGameSystem,
                             ToEngineSystem,
                             ToClientObjects,
                             ToPlayer,
                             ToAllPlayers,
                             ToGameAndAllMachines,
                             ToAllMachines,
                             ToInteractingEntity};
    for (const u32 receiver : receivers)
    {
        for (u32 id = 1; id < 33000; id = id == 255 ? 32768 : id + 1)
        {
            for (const std::vector<u32> &payload : payloads)
            {
                for (const EntityId secondId : {victim.GetId(), own.GetId()})
                {
                    EntityMessage *message = CreateEntityMessage(MessageId(id), u32(payload.size() * sizeof(u32)));
                    ASSERT_NE(message, nullptr);
                    std::copy(payload.begin(), payload.end(), static_cast<u32 *>(message->mPayload));
                    Post(message, receiver, secondId, mStranger);
                    ASSERT_TRUE(sSent.empty() || IsHarmless(sSent.back()))
                        << "message " << id << " to " << receiver << " led to " << u32(sSent.back());
                }
            }
        }
        ASSERT_EQ(SaveWorld(), before) << "by messages to " << receiver;
    }
    EXPECT_EQ(GetMessagesInUse(), 0u);
}

/// Each action of a character, sent by his own machine and by another one.
TEST_F(SenderRules, PlayersActForTheirOwnCharacters)
{
    Actor &actor = AddCharacter(kFriend), &fallen = AddCharacter(kNoEntity, {2, 0, 0});
    Actor &enemy = AddCharacter(kNoEntity, {0, 0, 3}), &far = AddCharacter(kNoEntity, {0, 0, 20});
    for (Actor *friendly : {&actor, &fallen})
    {
        friendly->SetTeam(kOurs);
    }
    for (const NameHash item : {kRifle, kGrenade, kMine, kBandage})
    {
        actor.mItems.GiveItem(item);
    }
    far.mItems.GiveItem(kGrenade);
    fallen.SetActorConditionState(Posture::Down);
    auto &lever = AddTrigger<InteractionTrigger>({1, 0, 0});
    auto &distant = AddTrigger<InteractionTrigger>({9, 0, 0});
    auto &search = AddTrigger<SearchTrigger>({1, 0, 0});
    search.mSearch.mSeconds = 2;

    const auto word = [](MessageId id, u32 value) { return CreateEntityMessage(id, WordPayload{value}); };
    const auto hit = [&](Actor &target, NameHash type, NameHash weapon)
    {
        DamageEvent event = MakeDamageEvent(type, target.GetId(), 10, actor.GetId());
        event.mWeapon = weapon;
        event.mPosition = target.GetPosition();
        event.mDirection = event.mNormal = {0, 0, 1};
        return CreateDamageEventMessage(event);
    };
    const auto move = [](NameHash id, const Vector3 &place)
    {
        LocomotionMoveRequest request;
        request.mMove = id;
        request.mPosition = place;
        return CreateEntityMessage(MessageId::RequestMove, request);
    };
    const auto flies = []
    {
        bool isFlying = false;
        for (const GenericProjectile *thrown : GetProjectiles())
        {
            isFlying |= thrown->IsLaunched();
        }
        return isFlying;
    };
    const auto release = [](f32 speed)
    {
        return CreateEntityMessage(MessageId::ReleaseProjectile,
                                   ReleaseProjectilePayload{.mVelocity = {0, 0, speed}, .mFuseLeft = 1});
    };

    /// Against a body a grenade has one and a half times its power.
    const auto explode = [&](f32 damage)
    {
        return CreateExplosionMessage({.mDamageType = kBullet,
                                       .mItem = kGrenade,
                                       .mInstigator = actor.GetId(),
                                       .mDamage = damage,
                                       .mOuterRadius = 10,
                                       .mPosition = far.GetPosition()});
    };

    const EntityId id = actor.GetId();
    struct Deed
    {
        const char *mName;
        EntityMessage *mMessage;
        u32 mAddress;
        std::function<bool()> mIsDone;
        bool mIsPossible = true;
    };
    // The message pool owns them all.
    Deed deeds[] = {
        {"vaults", move(MoveId::kVault, {1, 0, 0}), id, [] { return WasSent(MessageId::RequestMove); }},
        {"vaults far off", move(MoveId::kVault, {9, 0, 0}), id, [] { return WasSent(MessageId::RequestMove); }, false},
        {"kills himself", move(MoveId::kSuicide, {}), id, [] { return WasSent(MessageId::RequestMove); }, false},
        {"helps", word(MessageId::StartReviving, fallen.GetId()), id, [&] { return fallen.IsBeingRevived(); }},
        {"shoots", hit(enemy, kBullet, kRifle), enemy.GetId(), [&] { return enemy.GetHealth() == 90; }},
        {"shows it",
         Show(actor, enemy, enemy.GetPosition()),
         ToGameSystem,
         [] { return WasSent(MessageId::BulletCamRecord); }},
        {"shoots with nothing", hit(far, kBullet, kGun), far.GetId(), [&] { return far.GetHealth() < 100; }, false},
        {"strikes from afar", hit(far, kMeleeDamage, 0), far.GetId(), [&] { return far.GetHealth() < 100; }, false},
        {"lets others fall", hit(far, HashName("Fall"), 0), far.GetId(), [&] { return far.GetHealth() < 100; }, false},
        {"shoots a grenade on a belt",
         CreateEntityMessage(MessageId::ItemCleared, KeyValuePayload{kItemGroup, i32(kGrenade)}),
         far.GetId(),
         [&] { return far.mItems.FindItem(kItemGroup, kGrenade)->IsEmpty(); }},
        {"makes a bomb of it", explode(95), ToGameSystem, [&] { return far.GetHealth() < 100; }, false},
        {"has it go off", explode(90), ToGameSystem, [&] { return far.GetHealth() < 100; }},
        {"takes a grenade",
         CreateEntityMessage(MessageId::LaunchProjectile, LaunchProjectilePayload{.mItem = kGrenade}),
         id,
         [&] { return FindProjectileInHand(actor, kNoEntity) != nullptr; }},
        {"throws it like a cannon", release(50), id, flies, false},
        {"throws it before he knows its id", release(12), id, flies},
        {"uses a lever", word(MessageId::Trigger, id), lever.GetId(), [&] { return lever.IsTriggered(); }},
        {"uses one far off",
         word(MessageId::Trigger, id),
         distant.GetId(),
         [&] { return distant.IsTriggered(); },
         false},
        {"leaves it", CreateEntityMessage(MessageId::Untrigger), lever.GetId(), [&] { return !lever.IsTriggered(); }},
        {"searches", word(MessageId::SearchBegins, id), search.GetId(), [&] { return search.GetSearcher() == id; }},
        {"gives up",
         CreateEntityMessage(MessageId::SearchEnds),
         search.GetId(),
         [&] { return search.GetSearcher() == kNoEntity; }},
        {"pauses",
         CreateEntityMessage(MessageId::PauseRequestOn),
         kFriend,
         [] { return GetPlayerInfos().FindClassInstance(kFriend)->mWantsPause; }},
    };
    for (Deed &deed : deeds)
    {
        EntityMessage *again = CloneEntityMessage(*deed.mMessage);
        sSent.clear();
        Post(deed.mMessage, deed.mAddress, id, mStranger);
        EXPECT_FALSE(deed.mIsDone()) << "a stranger " << deed.mName;
        Post(again, deed.mAddress, id, mFriend);
        EXPECT_EQ(deed.mIsDone(), deed.mIsPossible) << deed.mName;
    }
}

/// While the others watch, time is slow for all. If they don't, the enemy is gone before the bullet hits him.
TEST_F(SenderRules, FriendsWatchShotsThatKill)
{
    Actor &shooter = AddCharacter(kFriend), &other = AddCharacter(kStranger, {2, 0, 0});
    const auto isShown = [&](const Actor &target, const Vector3 &place)
    {
        sSent.clear();
        Post(Show(shooter, target, place), ToGameSystem, shooter.GetId(), mFriend);
        return WasSent(MessageId::BulletCamRecord);
    };
    constexpr Vector3 kPlace = {0, 0, 40};
    Actor &runner = AddCharacter(kNoEntity, kPlace), &dead = AddCharacter(kNoEntity, kPlace);
    runner.RememberAimPoint();
    gFrameTimer.mGameClock += 1;
    runner.SetTransform(kPlace + Vector3{7, 0, 0}, {}, false);
    EXPECT_FALSE(isShown(other, other.GetPosition())) << "a friend";
    EXPECT_FALSE(isShown(runner, kPlace + kWorldUp * 20)) << "where he never was";
    EXPECT_TRUE(isShown(runner, kPlace)) << "as the guest still saw him";
    runner.SetHealth(0);
    EXPECT_TRUE(isShown(dead, kPlace));
    dead.SetHealth(0);
    EXPECT_TRUE(isShown(dead, kPlace)) << "somebody else was faster";
    u32 shown = 0;
    for (u32 i = 0; i < 10; ++i)
    {
        const Actor &enemy = AddCharacter(kNoEntity, kPlace);
        shown += isShown(enemy, kPlace);
    }
    EXPECT_LT(shown, 4u) << "nobody dies of them";
}

/// What a player does is told to all others, whose connections have little room.
TEST_F(SenderRules, NobodyFillsTheLinesOfOthers)
{
    const EntityId id = AddCharacter(kStranger).GetId();
    const struct
    {
        u32 mSize, mLeast, mMost;
    } cases[] = {{20, 100, 100}, {2000, 4, 10}, {20, 100, 100}};
    for (const auto &[size, least, most] : cases)
    {
        gFrameTimer.mMilliseconds += 3000;
        sSent.clear();
        for (u32 i = 0; i < 100; ++i)
        {
            EntityMessage *message = CreateEntityMessage(MessageId::EndMove, size);
            ASSERT_NE(message, nullptr);
            std::memset(message->mPayload, 1, size);
            message->mAddress = message->mSecondId = id;
            PostReceivedMessage(message, mStranger);
        }
        EXPECT_GE(sSent.size(), least) << size;
        EXPECT_LE(sSent.size(), most) << size;
    }
}

/// A modified program can report any hit.
TEST_F(SenderRules, HitsTakeRoundsTimeAndAFreeWay)
{
    Triangles world;
    AddFloor(world, {-40, 0, -40}, 40, 2);
    AddBox(world, {{-12, -8}, {-4, 0}, {4, 4.5f}}); // bullets pass half a metre
    AddBox(world, {{8, 12}, {-4, 0}, {4, 7}});
    AddBox(world, {{24.8f, 25.2f}, {-4, 0}, {2, 4.5f}});
    LoadTestWorld(world);
    Actor &shooter = AddCharacter(kFriend);
    i32 shot = 0;
    f32 ahead = 0;
    const auto hit = [&](GamePhysicalObject &target, f32 amount, bool isHead, f32 impulse)
    {
        DamageEvent event = MakeDamageEvent(kBullet, target.GetId(), amount, shooter.GetId());
        event.mWeapon = kRifle;
        event.mShot = ++shot;
        event.mHitsHead = isHead;
        event.mImpulse = impulse;
        event.mPosition = target.GetPosition() + kWorldUp + Vector3{ahead, 0, 0};
        event.mDirection = event.mNormal = {0, 0, 1};
        const f32 before = target.GetHealth();
        Post(CreateDamageEventMessage(event), target.GetId(), shooter.GetId(), mFriend);
        return target.GetHealth() < before;
    };
    const auto tellRounds = [&](u32 rounds)
    {
        Post(CreateEntityMessage(MessageId::AmmoState, ItemPayload{kWeaponGroup, kRifle, rounds << 10}),
             shooter.GetId(),
             shooter.GetId(),
             mFriend);
    };
    /// He stands there until nobody can see him elsewhere any more.
    const auto stand = [&](f32 place)
    {
        shooter.SetPosition({place, 0, 0});
        for (u32 i = 0; i < 50; ++i)
        {
            gFrameTimer.mGameClock += 0.11f;
            shooter.RememberAimPoint();
        }
    };
    const struct
    {
        const char *mName;
        f32 mPlace, mInterval;
        bool mFires;
        u32 mLeast, mMost;
        f32 mAhead = 0;
    } cases[] = {{"without firing", 0, 0.5f, false, 0, 4},
                 {"as fast as it fires", 0, 0.5f, true, 10, 10},
                 {"through a thin wall", -10, 0.5f, true, 10, 10},
                 {"through a thick wall", 10, 0.5f, true, 0, 0},
                 {"past a post that hides him from the eyes", 25, 0.5f, true, 10, 10},
                 {"a runner who will be behind a wall", 7, 0.5f, true, 10, 10, 2},
                 {"all at once, as after a lost packet", 0, 0, true, 4, 6}};
    for (const auto &[name, place, interval, fires, least, most, way] : cases)
    {
        ahead = way;
        Actor &target = AddCharacter(kNoEntity, {place, 0, 10});
        stand(place);
        shooter.mItems.RemoveAll();
        shooter.mItems.GiveItem(kRifle); // two shots a second
        tellRounds(10);
        u32 hits = 0;
        for (u32 rounds = 10; rounds > 0; --rounds)
        {
            gFrameTimer.mGameClock += interval;
            hits += hit(target, 1, false, 0);
            if (fires)
            {
                tellRounds(rounds - 1);
            }
        }
        EXPECT_GE(hits, least) << name;
        EXPECT_LE(hits, most) << name;
    }
    stand(0);
    PhysicsObject &crate = AddCrate({0, -1, 10}, BodyKind::Free, 5000);
    EXPECT_FALSE(hit(crate, 1000, true, 0)) << "it has no head";
    EXPECT_FALSE(hit(crate, 1, false, 1000)) << "no bullet is so heavy";
    gGameSettings.mIsAdversarial = true;
    shooter.mDowned.mProtectionTime = 3; // he has just respawned
    EXPECT_TRUE(hit(crate, 1, false, 0));
    EXPECT_EQ(shooter.mDowned.mProtectionTime, 0) << "others can hurt him, too";
    gGameSettings.mIsAdversarial = false;

    shooter.SetTeam(kOurs);
    Actor &carrier = AddCharacter(kNoEntity, {10, 0, 10});
    for (const f32 place : {10.0f, 0.0f})
    {
        stand(place);
        carrier.mItems.GiveItem(kGrenade);
        Post(CreateEntityMessage(MessageId::ItemCleared, KeyValuePayload{kItemGroup, i32(kGrenade)}),
             carrier.GetId(),
             shooter.GetId(),
             mFriend);
        Post(CreateExplosionMessage({.mDamageType = kBullet,
                                     .mItem = kGrenade,
                                     .mInstigator = shooter.GetId(),
                                     .mShot = ++shot,
                                     .mDamage = 50,
                                     .mOuterRadius = 10,
                                     .mPosition = carrier.GetPosition() + kWorldUp}),
             ToGameSystem,
             shooter.GetId(),
             mFriend);
        EXPECT_EQ(carrier.GetHealth() < 100, place == 0) << "a grenade on a belt";
        sSent.clear();
        Post(CreateExplosionMessage({.mDamageType = kBullet,
                                     .mItem = kRifle,
                                     .mInstigator = shooter.GetId(),
                                     .mShot = shot,
                                     .mPosition = carrier.GetPosition() + kWorldUp}),
             ToGameSystem,
             shooter.GetId(),
             mFriend);
        EXPECT_EQ(WasSent(MessageId::PackedDamageTaken), place == 0) << "a jolt without harm";
        auto &grenade = *new GenericProjectile(kNoEntity, carrier.GetId());
        grenade.mBlueprintName = kGrenade;
        grenade.SetPosition(carrier.GetPosition());
        grenade.ApplyBlueprint(*FindBlueprint(kItemCategory, kGrenade));
        grenade.ReapplyState();
        grenade.SetHealth(10, 10);
        EXPECT_EQ(hit(grenade, 1, false, 0), place == 0) << "the one in his hand";
    }
}

/// A modified program could hide everything from the others.
TEST_F(SenderRules, MarksLieWhereBulletsFlyAndAreNoExplosions)
{
    Triangles world;
    AddFloor(world, {-40, 0, -40}, 40, 2);
    AddBox(world, {{-12, 12}, {-4, 0}, {4, 7}}); // no bullet passes it; those of the gun pass none
    AddBox(world, {{-12, 12}, {-4, 0}, {-1.4f, -0.4f}});
    AddBox(world, {{-0.3f, 0.3f}, {-4, 0}, {-2.6f, -2.5f}});
    LoadTestWorld(world);
    Actor &shooter = AddCharacter(kFriend);
    shooter.mItems.GiveItem(kRifle);
    shooter.mItems.GiveItem(kGun);
    AddCharacter(kStranger, {2, 0, 4});
    const struct
    {
        const char *mName;
        f32 mPlace;
        NameHash mWeapon, mShake;
        bool mIsShown;
    } cases[] = {{"before a wall", 3.9f, kRifle, 0, true},
                 {"behind it", 8, kRifle, 0, false},
                 {"where nobody is", 30, kRifle, 0, true},
                 {"the muzzle is past the other wall, and he looks past a post", -5, kGun, 0, true},
                 {"an explosion", 3.9f, kRifle, kGrenade, false},
                 {"a grenade where nobody is", -5, kGrenade, kGrenade, false},
                 {"a grenade on a belt", 3.9f, kGrenade, kGrenade, true},
                 {"another one at once", 3.9f, kGrenade, kGrenade, true},
                 {"one after the other", 3.9f, kGrenade, kGrenade, false}};
    for (const auto &[name, place, weapon, shake, isShown] : cases)
    {
        ImpactRecord mark;
        mark.mDamageType = kBullet;
        mark.mWeapon = weapon;
        mark.mShooter = shooter.GetId();
        mark.mPosition = shooter.GetPosition() + kWorldUp + Vector3{0, 0, place};
        mark.mCameraShake = shake;
        gFrameTimer.mGameClock += weapon != kGrenade; // the grenades explode at once
        sSent.clear();
        Post(CreateImpactMessage(mark), ToGameSystem, shooter.GetId(), mFriend);
        EXPECT_EQ(WasSent(MessageId::PackedHitRecord), isShown) << name;
    }
}

/// A modified program can report any number of mines as left.
TEST_F(SenderRules, NobodyUsesUpThingsWithoutEnd)
{
    constexpr u32 kCarried = 7;
    Actor &actor = AddCharacter(kFriend);
    actor.mItems.GiveItem(kMine);
    PlacementRecord record;
    record.mItem = kMine;
    u32 placed = 0;
    for (u32 tries = 0; tries < 100; ++tries)
    {
        actor.mItems.FindItem(kItemGroup, kMine)->SetUnits(3);
        gFrameTimer.mGameClock += 0.01f;
        Post(CreateEntityMessage(MessageId::PlaceItem, record), actor.GetId(), actor.GetId(), mFriend);
        placed += actor.mItems.FindItem(kItemGroup, kMine)->GetUnits() < 3;
    }
    EXPECT_GE(placed, kCarried);
    EXPECT_LT(placed, 2 * kCarried);
}

TEST_F(SenderRules, NobodyIsThereSoonerThanARunner)
{
    constexpr f32 kTick = 0.1f, kWay = 70, kSprint = 7; // seconds, metres, metres a second
    gLevelProgress.mState = LevelState::Play;
    const auto run = [&](EntityId player, f32 stride, f32 speed)
    {
        Actor &runner = AddCharacter(player, {0, 0, -kWay / 2});
        runner.mLastStateTime = gFrameTimer.mGameClock;
        f32 time = 0;
        while (runner.GetPosition().z < kWay / 2 - 0.01f && time < 20)
        {
            time += kTick;
            gFrameTimer.mGameClock += kTick;
            CharacterStateRecord record;
            record.mVelocity = {0, 0, speed};
            record.mPosition = {0, 0, std::min(runner.GetPosition().z + stride, kWay / 2)};
            runner.ApplyCharacterStateRecord(record, gFrameTimer.mGameClock);
            runner.SetPosition(runner.GetPosition() + runner.mStateVelocity * (kTick / 2)); // as told, for a while
        }
        return time;
    };
    EXPECT_NEAR(run(kFriend, kSprint * kTick / 2, kSprint), kWay / kSprint, 0.2f);
    EXPECT_GT(run(kStranger, kWay, 0), kWay / kSprint - 1.5f) << "he leaps";
    EXPECT_GT(run(kStranger, kWay, 1000), kWay / kSprint - 1.5f) << "and claims to fly";
    EXPECT_GT(run(kStranger, kSprint * kTick, kSprint), kWay / kSprint - 1.5f) << "he runs on from where he is seen";
}

TEST_F(SenderRules, PlayersCanFallFastButNotRise)
{
    constexpr f32 kTick = 0.1f, kSpeed = 20; // seconds, metres a second
    gLevelProgress.mState = LevelState::Play;
    for (const Vector3 &way : {-kWorldUp, kWorldUp})
    {
        Actor &actor = AddCharacter(kFriend);
        actor.mLastStateTime = gFrameTimer.mGameClock;
        CharacterStateRecord record;
        record.mVelocity = way * kSpeed;
        for (u32 tick = 0; tick < 10; ++tick)
        {
            gFrameTimer.mGameClock += kTick;
            record.mPosition += record.mVelocity * kTick;
            actor.ApplyCharacterStateRecord(record, gFrameTimer.mGameClock);
        }
        EXPECT_EQ(Length3(actor.GetPosition() - record.mPosition) < 0.1f, way.y > 0) << way.y;
    }
}

TEST_F(SenderRules, PlayersStandUpright)
{
    gLevelProgress.mState = LevelState::Play;
    Actor &actor = AddCharacter(kFriend);
    const struct
    {
        Quaternion mTurn;
        Vector3 mForward;
    } cases[] = {{{0, 1, 0, 0}, {0, 0, -1}}, {{0, 0, 1, 0}, {0, 0, -1}}, {{0, 0, 0, 1}, {0, 0, 1}}};
    for (const auto &[turn, forward] : cases)
    {
        CharacterStateRecord record;
        record.mOrientation = turn;
        gFrameTimer.mGameClock += 0.1f;
        actor.ApplyCharacterStateRecord(record, gFrameTimer.mGameClock);
        EXPECT_NEAR(Dot3(ToWorld(actor.GetOrientation(), kWorldUp), kWorldUp), 1, 0.01f) << turn.z;
        EXPECT_NEAR(Dot3(actor.GetOrientation().GetForward(), forward), 1, 0.01f) << turn.z;
    }
}

TEST_F(SenderRules, NobodyHidesInTheGroundInMatches)
{
    Triangles world;
    AddFloor(world, {-40, 0, -40}, 40, 2);
    AddBox(world, {{8, 12}, {-4, 0}, {4, 7}});
    LoadTestWorld(world);
    gLevelProgress.mState = LevelState::Play;
    gGameSettings.mIsAdversarial = true;
    const struct
    {
        Vector3 mPlace;
        bool mIsSeen;
    } cases[] = {{{0, 0, 0}, true}, {{0, -2, 0}, true}, {{0, 1, 0}, false}, {{0, 5, 0}, false}, {{10, 0, 5}, false}};
    for (const auto &[place, isSeen] : cases)
    {
        Actor &actor = AddCharacter(kFriend, place + Vector3{0, 0, 1});
        CharacterStateRecord record;
        record.mPosition = place;
        gFrameTimer.mGameClock += 1;
        actor.ApplyCharacterStateRecord(record, gFrameTimer.mGameClock);
        EXPECT_EQ(actor.GetPosition() == place, isSeen) << place.x << ", " << place.y;
    }
    gGameSettings.mIsAdversarial = false;
}

/// His machine hears of it later, and says until then that he is where he was.
TEST_F(SenderRules, PlayersStayWhereTheHostPutsThem)
{
    constexpr f32 kTick = 0.1f, kDelay = 1; // seconds; the message was lost and sent again
    gLevelProgress.mState = LevelState::Play;
    Actor &actor = AddCharacter(kFriend);
    ActorClient &client = *FindActorClient(actor.GetId()); // stands for that of his machine
    static EntityMessage *sPlacing;
    gMessageHooks.mSendToAllClients = [](const EntityMessage &message) { sPlacing = CloneEntityMessage(message); };
    CharacterStateRecord record;
    const auto tell = [&](f32 place)
    {
        gFrameTimer.mGameClock += kTick;
        record.mPosition = {place, 0, 0};
        actor.ApplyCharacterStateRecord(record, gFrameTimer.mGameClock);
        return actor.GetPosition().x;
    };
    f32 before = 0;
    EXPECT_EQ(tell(before), before);
    for (const f32 way : {3.0f, 15.0f})
    {
        const f32 after = before + way;
        actor.Teleport({after, 0, 0}, {});
        for (f32 time = 0; time < kDelay; time += kTick)
        {
            EXPECT_EQ(tell(before), after) << time;
        }
        client.HandleMessage(*sPlacing); // has heard of it already: it was created only after that
        ReleaseEntityMessage(sPlacing);
        record.mPlacings = client.BuildPlayerState().mPlacings;
        before = after + 0.5f;
        EXPECT_EQ(tell(before), before);
    }
}

/// The start of his search arrived late. He can't finish it yet, but must be told so, or the trigger would stay used up
/// on his machine.
TEST_F(SenderRules, WhoIsDoneTooEarlyMaySearchAgain)
{
    const EntityId id = AddCharacter(kFriend).GetId();
    auto &search = AddTrigger<SearchTrigger>({1, 0, 0});
    search.mSearch.mSeconds = 2;
    const auto post = [&](MessageId message, i32 machine)
    {
        sSent.clear();
        Post(CreateEntityMessage(message, WordPayload{id}), search.GetId(), id, machine);
    };
    for (u32 time = 0; time < 2; ++time)
    {
        post(MessageId::SearchBegins, mFriend);
        post(MessageId::Trigger, mStranger);
        EXPECT_EQ(search.GetSearcher(), id);
        EXPECT_TRUE(sSent.empty());
        post(MessageId::Trigger, mFriend);
        EXPECT_FALSE(search.IsTriggered());
        EXPECT_EQ(search.GetSearcher(), kNoEntity);
        EXPECT_TRUE(WasSent(MessageId::SearchEnds));
        EXPECT_TRUE(WasSent(MessageId::Untrigger));
    }
    post(MessageId::SearchBegins, mFriend);
    gFrameTimer.mScaledTime += 1.6f;
    post(MessageId::Trigger, mFriend);
    EXPECT_TRUE(search.IsTriggered());
}

/// The lorry has driven on since he let go of the grenade.
TEST_F(SenderRules, WhoThrowsFromALorryDoesSoFromWhereItIsByNow)
{
    Actor &actor = AddCharacter(kFriend);
    const EntityId id = actor.GetId();
    actor.mItems.GiveItem(kGrenade);
    actor.mLead = {0, 0, 4};
    const ReleaseProjectilePayload release{
        .mPosition = Vector3{0, -1.6f, -4} + actor.GetPosition(), .mVelocity = {0, 0, 12}, .mFuseLeft = 1};
    Post(CreateEntityMessage(MessageId::LaunchProjectile, LaunchProjectilePayload{.mItem = kGrenade}), id, id, mFriend);
    Post(CreateEntityMessage(MessageId::ReleaseProjectile, release), id, id, mFriend);
    ASSERT_EQ(GetProjectiles().GetCount(), 1u);
    for (const GenericProjectile *thrown : GetProjectiles())
    {
        EXPECT_TRUE(thrown->IsLaunched());
        EXPECT_LT(Length3(thrown->GetPosition() - actor.GetPosition()), 2);
    }
}

/// His machine's messages were lost for 3 s, and the newest place arrives first.
TEST_F(SenderRules, WhoUsesSomethingDuringABreakAndRunsOnHasUsedIt)
{
    gLevelProgress.mState = LevelState::Play;
    Actor &actor = AddCharacter(kFriend);
    actor.mItems.GiveItem(kMine);
    Item &mines = *actor.mItems.FindItem(kItemGroup, kMine);
    const f32 begin = actor.mLastStateTime = gFrameTimer.mGameClock;
    const Vector3 from = actor.GetPosition();
    gFrameTimer.mGameClock += 3;
    CharacterStateRecord now;
    now.mPosition = from + Vector3{0, 0, 20};
    actor.ApplyCharacterStateRecord(now, gFrameTimer.mGameClock);
    struct Use
    {
        f32 mTime, mAside; // seconds, metres
        bool mIsPossible;
        bool mIsMatch = false;
    };
    // He can reach to both sides of his way at once, but no further. In a match he has taken the straight way.
    for (const auto &[time, aside, isPossible, isMatch] : {Use{1.5f, 6, false, true},
                                                           Use{1.5f, 4, true, true},
                                                           Use{0.1f, 4, false},
                                                           Use{1.5f, 4, true},
                                                           Use{1.5f, -7, false},
                                                           Use{1.5f, -4, true},
                                                           Use{2.9f, 4, false}})
    {
        gGameSettings.mIsAdversarial = isMatch;
        PlacementRecord record;
        record.mItem = kMine;
        record.mPosition = record.mWireEnd = from + Vector3{aside, 0, 10};
        mines.SetUnits(3);
        EntityMessage *message = CreateEntityMessage(MessageId::PlaceItem, record);
        ASSERT_NE(message, nullptr);
        message->mAddress = message->mSecondId = actor.GetId();
        message->mTimeStamp = begin + time;
        PostReceivedMessage(message, mFriend);
        EXPECT_EQ(mines.GetUnits() < 3, isPossible) << time << ", " << aside;
    }
}

TEST_F(SenderRules, StampsFromTheFutureSilenceNobody)
{
    Actor &actor = AddCharacter(kFriend);
    actor.mItems.GiveItem(kRifle);
    Item &rifle = *actor.mItems.FindItem(kWeaponGroup, kRifle);
    for (const f32 stamp : {1e9f, std::numeric_limits<f32>::quiet_NaN(), 10.0f})
    {
        const u32 rounds = stamp == 10 ? 4 : 7;
        EntityMessage *message =
            CreateEntityMessage(MessageId::ItemStep, ItemPayload{kWeaponGroup, kRifle, rounds << 16});
        ASSERT_NE(message, nullptr);
        message->mAddress = message->mSecondId = actor.GetId();
        message->mTimeStamp = stamp;
        PostReceivedMessage(message, mFriend);
        EXPECT_EQ(rifle.GetUnits(), rounds) << stamp;
    }
}

TEST_F(SenderRules, EveryMachineCountsItsOwnLookers)
{
    auto &point = *new LookAtTrigger(kNoEntity);
    point.mWantedViews = 2;
    point.ReapplyState();
    const auto report = [&](i32 machine, i32 now)
    {
        Post(CreateEntityMessage(MessageId::LookerCountChanged, LookerCountPayload{0, now}),
             point.GetId(),
             999,
             machine);
        Play(0.5f);
        return point.IsTriggered();
    };
    EXPECT_FALSE(report(mFriend, 1));
    EXPECT_FALSE(report(mFriend, 1)) << "he says it again";
    EXPECT_FALSE(report(mFriend, 100)) << "he has one player";
    EXPECT_TRUE(report(mStranger, 1));
    EXPECT_FALSE(report(mFriend, 0));
}
}
