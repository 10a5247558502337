// Grenades, mines and charges: throwing, laying and exploding.

#include "game/moves/player/player_object.h"
#include "game/objects/explosion.h"
#include "game/objects/impacts.h"
#include "game/objects/object_states.h"
#include "game/objects/pickup.h"
#include "game/objects/pickup_records.h"
#include "game/objects/projectile.h"
#include "game/objects/trap.h"
#include "game/objects/turret.h"
#include "game/weapons/bullet_path.h"
#include "game/weapons/item_definition.h"
#include "game/weapons/item_types.h"
#include "game/weapons/placeable_item.h"
#include "game/weapons/thrown_item.h"
#include "tests/game/character_fixture.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
constexpr NameHash kGrenade = HashName("Grenade"), kContactGrenade = HashName("ContactGrenade");
constexpr NameHash kLateGrenade = HashName("LateGrenade"); // armed when it has long landed
constexpr NameHash kLantern = HashName("Lantern"), kPaintedMine = HashName("PaintedMine");
constexpr NameHash kMine = HashName("Mine"), kTripmine = HashName("Tripmine"), kSatchel = HashName("Satchel");
constexpr NameHash kAllies = HashName("Allies"), kDead = HashName("Dead");

class Thrown : public CharacterTest
{
protected:
    void SetUp() override
    {
        CharacterTest::SetUp();
        using Data = BlueprintAttributeData;
        using namespace ThrownAttribute;
        const auto makeItem = [](i32 type)
        {
            return std::vector<Data>{Data::Integer(WeaponAttribute::kItemType, type),
                                     Data::Float(WeaponAttribute::kCount, 3),
                                     Data::Float(WeaponAttribute::kMaximumCount, 3),
                                     Data::Hash(kExplosionDamageType, kBullet),
                                     Data::Float(kExplosionDamage, 60),
                                     Data::Float(kInnerRadius, 2),
                                     Data::Float(kOuterRadius, 6),
                                     Data::Float(kExplosionImpulse, 5),
                                     Data::Float(kShapeSize, 0.05f),
                                     Data::Float(kFuseTime, 2),
                                     Data::Float(kLaunchSpeed, 12),
                                     Data::Float(kPitchOffset, 10),
                                     Data::Float(TrapAttribute::kHealth, 5),
                                     Data::Float(TrapAttribute::kArmingDelay, 0.5f),
                                     Data::Bool(TrapAttribute::kHasBox, true)};
        };
        std::vector<Data> grenade = makeItem(7), contact = makeItem(7), mine = makeItem(8), tripmine = makeItem(9),
                          satchel = makeItem(10);
        contact.push_back(Data::Integer(kContactBehaviour, 1));
        std::vector<Data> late = contact;
        late.push_back(Data::Float(kArmingTime, 5));
        late.push_back(Data::Hash(kPickup, kLateGrenade));
        for (u32 side = 0; side < 6; ++side)
        {
            mine.push_back(Data::Float(TrapAttribute::kBox[side], side & 1 ? 0.5f : -0.5f));
        }
        tripmine.push_back(Data::Integer(TrapAttribute::kKind, 1));
        satchel.push_back(Data::Integer(TrapAttribute::kKind, 2));
        std::vector<Data> painted = mine, lantern = grenade;
        painted.push_back(Data::Hash(kModel, HashName("Plain")));
        painted.push_back(Data::Hash(TrapAttribute::kFriendlyModel, HashName("Painted")));
        lantern.push_back(Data::Hash(kModel, HashName("Plain")));
        lantern.push_back(Data::Hash(kAttachmentModel, HashName("Painted")));
        lantern.push_back(Data::Hash(kAttachmentLocator, HashName("Hook")));
        const auto get = [](const std::vector<Data> &data) { return Span<const Data>(data); };
        LoadBlueprints(kPickupCategory, {{kLateGrenade, 0, {}}});
        LoadBlueprints(kItemCategory,
                       {{kPaintedMine, 0, get(painted)},
                        {kLantern, 0, get(lantern)},
                        {kGrenade, 0, get(grenade)},
                        {kContactGrenade, 0, get(contact)},
                        {kLateGrenade, 0, get(late)},
                        {kMine, 0, get(mine)},
                        {kTripmine, 0, get(tripmine)},
                        {kSatchel, 0, get(satchel)}});
    }

    /// Adds a character with one item who controls that himself.
    static Actor &AddThrower(NameHash item, EntityId player = kNoEntity, const Vector3 &position = {})
    {
        Actor &thrower = AddCharacter(player, position);
        thrower.SetTeam(kAllies);
        ChangeInventoryItem(thrower.mItems, kItemGroup, item, 3);
        ActorClient *client = thrower.FindClient();
        client->mItems.SetAuthority(true);
        UseInventoryItem(*client->mItems.FindInventoryCategory(kItemGroup), item);
        Play(0.2f);
        return thrower;
    }

    static Actor &AddEnemy(const Vector3 &position)
    {
        Actor &enemy = AddCharacter(kNoEntity, position);
        enemy.SetTeam(kDead);
        return enemy;
    }

    static Item &GetItem(Actor &thrower) { return *thrower.FindClient()->GetSelectedItem(); }
    static u32 CountProjectiles() { return Count(GetProjectiles()); }
    template <class Table>
    static u32 Count(const Table &table)
    {
        u32 count = 0;
        for ([[maybe_unused]] const auto *object : table)
        {
            ++count;
        }
        return count;
    }

    static Trap &Lay(Actor &placer, NameHash item, const Vector3 &position, const Vector3 &wireEnd = {})
    {
        const PlacementRecord record{.mPosition = position, .mItem = item, .mWireEnd = wireEnd};
        return *PlaceExplosive(record, placer);
    }
};
}

TEST_F(Thrown, FliesWhereTheArcSaysAndHurtsByDistanceAndCover)
{
    Actor &thrower = AddThrower(kGrenade);
    ActorClient &client = *thrower.FindClient();
    ThrowArc arc{.mDefinition = FindOrCreateItemDefinition(kGrenade),
                 .mThrower = thrower.GetId(),
                 .mStart = FindThrowOrigin(client),
                 .mVelocity = ComputeLaunchVelocity(client.GetAimDirection(), FindOrCreateItemDefinition(kGrenade))};
    UpdateThrowArc(arc);
    ASSERT_TRUE(arc.mHasLanded);
    EXPECT_GT(arc.mLandingPoint.z, 8);
    ASSERT_TRUE(GetItem(thrower).RequestWeaponAction(1, 0));
    GenericProjectile *grenade = nullptr;
    f32 farthest = 0;
    for (u32 frame = 0; frame < 90 && (!grenade || grenade->GetPosition().y < -0.12f); ++frame)
    {
        Play(kFrame);
        for (GenericProjectile *found : GetProjectiles())
        {
            grenade = found;
        }
        for (u32 i = 0; grenade && i + 1 < arc.mPointCount; ++i)
        {
            const Vector3 way = arc.mPoints[i + 1] - arc.mPoints[i];
            const Vector3 from = grenade->GetPosition() - arc.mPoints[i];
            const f32 part = Dot3(from, way) / Dot3(way, way);
            if (part >= 0 && part <= 1)
            {
                farthest = std::fmax(farthest, Length3(from - way * part));
            }
        }
    }
    ASSERT_TRUE(grenade);
    EXPECT_LT(farthest, 0.15f);
    EXPECT_LT(Length3(grenade->GetPosition() - arc.mLandingPoint), 0.5f);
    EXPECT_EQ(GetItem(thrower).GetCount(), 2u);

    Play(0.4f);
    const Vector3 place = grenade->GetPosition();
    Actor &near = AddEnemy({place.x + 1, 0, place.z}), &far = AddEnemy({place.x - 4.3f, 0, place.z});
    Play(2);
    EXPECT_EQ(CountProjectiles(), 0u);
    EXPECT_EQ(near.GetHealth(), 40);
    EXPECT_GT(far.GetHealth(), 55);
    EXPECT_LT(far.GetHealth(), 85);
    EXPECT_EQ(near.GetLastAttacker(), thrower.GetId());
    EXPECT_EQ(thrower.GetHealth(), 100);
    EXPECT_EQ(thrower.mItems.FindItem(kItemGroup, kGrenade)->GetCount(), 2u);
    EXPECT_EQ(GetItem(thrower).GetState(), ItemState::Ready);
}

TEST_F(Thrown, GoesOffWhereItLandsUnlessThatIsTooSoon)
{
    for (const NameHash item : {kLateGrenade, kContactGrenade})
    {
        const bool isArmed = item == kContactGrenade;
        SCOPED_TRACE(isArmed);
        Actor &thrower = AddThrower(item);
        Actor &enemy = AddEnemy({0, 0, 10});
        ASSERT_TRUE(GetItem(thrower).RequestWeaponAction(1, 0));
        Play(1.5f); // shorter than the fuse
        EXPECT_EQ(CountProjectiles(), isArmed ? 0u : 1u);
        Play(10); // until it lies still
        EXPECT_EQ(CountProjectiles(), 0u);
        EXPECT_EQ(enemy.GetHealth() < 100, isArmed);
        EXPECT_EQ(Count(GetPickups()), 1u) << "what didn't go off can be taken";
        DestroyEntityAndNotify(thrower);
        DestroyEntityAndNotify(enemy);
        FlushDestroyQueue();
    }
}

TEST_F(Thrown, IsNotArmedInTheHand)
{
    Actor &thrower = AddThrower(kLateGrenade);
    GenericProjectile *held = LaunchThrownProjectile({.mItem = kLateGrenade}, thrower);
    ASSERT_TRUE(held);
    Play(6);
    held->Launch({0, -0.5f, 1}, {}, {0, 0, 1}, thrower.GetId(), 1, 10);
    Play(1);
    EXPECT_EQ(CountProjectiles() + Count(GetPickups()), 1u);
}

TEST_F(Thrown, MountedGunsCanLaunchThem)
{
    using Data = BlueprintAttributeData;
    constexpr NameHash kLauncher = HashName("Launcher");
    const Data launcher[] = {Data::Integer(WeaponAttribute::kItemType, ItemType::kHeavy),
                             Data::Hash(WeaponAttribute::kLaunchedItem, kGrenade)};
    const Data mount[] = {Data::Hash(TurretAttribute::kWeapon, kLauncher)};
    LoadBlueprints(kWeaponCategory, {{kLauncher, 0, launcher}});
    LoadBlueprints(kTurretCategory, {{kLauncher, 0, mount}});
    Actor &gunner = AddCharacter();
    auto *turret = new Turret(kNoEntity);
    turret->mBlueprintName = kLauncher;
    ApplyObjectBlueprint(*turret);
    StartObject(*turret);
    TurretClient *client = FindTurretClient(turret->GetId());
    ASSERT_TRUE(client && client->GetCurrentWeapon());
    client->SetTurretOperator(gunner.GetId());
    FireShot(*static_cast<Firearm *>(client->GetCurrentWeapon()), {0, -2, 2}, {0, 0, 1}, 1);
    ASSERT_EQ(CountProjectiles(), 1u);
    EXPECT_EQ((*GetProjectiles().begin())->GetOwnerId(), gunner.GetId());
}

TEST_F(Thrown, HeapGoesOffOnceAndTheThrowerGetsTheCredit)
{
    constexpr u32 kCount = 50;
    Actor &thrower = AddThrower(kMine, kFirstPlayer, {0, 0, 30});
    ChangeInventoryItem(thrower.mItems, kItemGroup, kGrenade, 3);
    for (const NameHash item : {kMine, kGrenade})
    {
        thrower.mItems.FindItem(kItemGroup, item)->mIsUnlimited = true;
    }
    Actor &victim = AddEnemy({1.5f, 0, 0});
    victim.PhysicalObject::SetHealth(100000, 100000);
    for (u32 i = 0; i < kCount / 2; ++i)
    {
        const Vector3 place = {0.1f * static_cast<f32>(i % 5) - 0.2f, -0.05f, 0.1f * static_cast<f32>(i / 5) - 0.2f};
        Lay(thrower, kMine, place);
        GenericProjectile *grenade = LaunchThrownProjectile({.mItem = kGrenade}, thrower);
        ASSERT_TRUE(grenade);
        grenade->Launch(place + kWorldUp * 0.3f, {}, {}, thrower.GetId(), 1, 100);
    }
    Play(0.1f);
    const f32 before = victim.GetHealth();
    (*GetProjectiles().begin())->Detonate();
    Play(kFrame);
    EXPECT_EQ(CountProjectiles(), 0u);
    u32 traps = 0;
    for (const GamePhysicalObject *object : GetGamePhysicalObjects())
    {
        traps += object->GetClassId() == Trap::kClass;
    }
    EXPECT_EQ(traps, 0u);
    // All within the inner radius: each costs the same.
    EXPECT_NEAR(before - victim.GetHealth(), 60 * kCount, 1);
    EXPECT_EQ(victim.GetLastAttacker(), thrower.GetId());
    EXPECT_EQ(thrower.GetHealth(), 100);
}

TEST_F(Thrown, TrapsKnowFriendFromFoe)
{
    Actor &owner = AddThrower(kMine, kNoEntity, {0, 0, 20});
    ChangeInventoryItem(owner.mItems, kItemGroup, kTripmine, 2);
    ChangeInventoryItem(owner.mItems, kItemGroup, kSatchel, 2);
    struct Row
    {
        NameHash mItem;
        bool mGoesOff;
    };
    for (const Row &row : {Row{kMine, true}, {kTripmine, true}, {kSatchel, false}})
    {
        // The wire passes beside them.
        Trap &trap = Lay(owner, row.mItem, {-1.2f * (row.mItem == kTripmine), 0, 0}, {3, 0, 0});
        const EntityId id = trap.GetId();
        Actor &friendly = AddCharacter();
        friendly.SetTeam(kAllies);
        Play(1);
        ASSERT_TRUE(FindGamePhysicalObject(id)) << row.mItem;
        DestroyEntityAndNotify(friendly);
        Actor &enemy = AddEnemy({0.1f, 0, 0});
        Play(0.1f);
        EXPECT_EQ(FindGamePhysicalObject(id) == nullptr, row.mGoesOff) << row.mItem;
        EXPECT_EQ(enemy.GetHealth() < 100, row.mGoesOff);
        if (!row.mGoesOff)
        {
            SendDamageEvent(MakeDamageEvent(kBullet, id, 10, owner.GetId()));
            EXPECT_EQ(enemy.GetHealth(), 40); // it is to be shot
        }
        DestroyEntityAndNotify(enemy);
        FlushDestroyQueue();
    }
}

TEST_F(Thrown, MinesKnowThoseOfAMatchWhoAreAllOfOneKind)
{
    constexpr EntityId kOther = kFirstPlayer + 1;
    gGameSettings.mIsCampaign = false;
    gGameSettings.mMode = GameMode::TeamDeathmatch;
    ApplyGameModeFlags();
    EntityId owner = AddThrower(kMine, kFirstPlayer, {0, 0, 20}).GetId();
    Actor &other = AddCharacter(kOther, {0, 0, 40});
    other.SetTeam(FindActor(owner)->GetTeam());
    const EntityId mine = Lay(*FindActor(owner), kMine, {}).GetId();
    for (const bool isRival : {false, true})
    {
        FindPlayerRecord(kFirstPlayer)->mTeamSlot = 0;
        FindPlayerRecord(kOther)->mTeamSlot = isRival;
        other.SetTransform({0.1f, 0, 0}, {}, false);
        Play(1);
        EXPECT_EQ(FindGamePhysicalObject(mine) == nullptr, isRival);
        if (!isRival)
        {
            // The owner dies and returns as another character.
            other.SetTransform({0, 0, 40}, {}, false);
            DestroyEntityAndNotify(*FindActor(owner));
            FlushDestroyQueue();
            owner = AddCharacter(kFirstPlayer, {0, 0, 20}).GetId();
        }
    }
    EXPECT_LT(other.GetHealth(), 100);
    EXPECT_EQ(other.GetLastAttacker(), owner);
}

TEST_F(Thrown, PlayerKnowsHisOwnMinesByTheirLook)
{
    LoadBoxModel("Plain");
    LoadBoxModel("Painted");
    Actor &player = AddThrower(kPaintedMine, kFirstPlayer), &stranger = AddThrower(kPaintedMine, kNoEntity, {5, 0, 0});
    CreateLocalPlayer();
    for (Actor *placer : {&player, &stranger})
    {
        const Trap &trap = Lay(*placer, kPaintedMine, {0, 0, 10});
        const ModelClientObject *seen = FindModelClientObject(trap.GetId());
        ASSERT_TRUE(seen && seen->GetModel());
        EXPECT_EQ(seen->GetModel()->GetPart(0), FindModelResource(HashName(placer == &player ? "Painted" : "Plain")));
    }
    DestroyLocalPlayer();
}

TEST_F(Thrown, ThingWithASecondPartShowsIt)
{
    LoadBoxModel("Plain");
    LoadBoxModel("Painted");
    Actor &thrower = AddThrower(kLantern);
    GenericProjectile *lantern = LaunchThrownProjectile({.mItem = kLantern}, thrower);
    ASSERT_TRUE(lantern);
    lantern->Launch({0, -3, 5}, {}, {}, thrower.GetId(), 1, 100);
    Play(0.1f);
    const ModelClientObject *seen = FindModelClientObject(lantern->GetId());
    ASSERT_TRUE(seen && seen->GetModel());
    EXPECT_TRUE(seen->GetModel()->GetAttachments());
}

TEST_F(Thrown, OtherMachinesSeeItLeaveTheHandAndMarkWhatItFliesThrough)
{
    struct State // of a projectile, as it is sent
    {
        FullObjectStatePayload mObject;
        EntityId mThrower = kNoEntity;
        f32 mDamageScale = 1;
        u32 mIsLaunched = 0;
        NameHash mCategory = kItemCategory, mItem = kGrenade;
        EntityId mLinked = kNoEntity;
    };
    static std::vector<Vector3> marks;
    marks.clear();
    const auto spawnDecal = gSpawnDecal;
    gSpawnDecal = [](const DecalRequest &mark) { marks.push_back(mark.mPosition); };
    GenericProjectileClient thing(4711); // its entity isn't here
    constexpr f32 kLag = 0.05f;
    const auto tell = [](GenericProjectileClient &thing, const Vector3 &place, bool isLaunched)
    {
        State state{.mIsLaunched = isLaunched};
        state.mObject.mPosition = place;
        state.mObject.mHealth = 1;
        EntityMessage *message = CreateEntityMessage(MessageId::ClassState, state, GenericProjectile::kClass);
        message->mTimeStamp = gFrameTimer.mGameClock - kLag;
        thing.HandleMessage(*message);
        ReleaseEntityMessage(message);
    };
    tell(thing, {0, 0, 0}, false); // at the thrower's feet, where it was made
    Play(0.2f);
    tell(thing, {0, -1.5f, 0.5f}, true);
    EXPECT_NEAR(thing.GetPosition().y, -1.5f, 0.01f);
    Play(0.1f);
    EXPECT_TRUE(marks.empty());
    tell(thing, {0, 0.5f, 0.5f}, true);
    Play(0.5f);
    ASSERT_EQ(marks.size(), 1u);
    EXPECT_NEAR(marks[0].y, 0, 0.01f);
    gSpawnDecal = spawnDecal;

    gFrameTimer.mTimeScale = 1;
    GenericProjectileClient flying(4712);
    tell(flying, {}, false);
    Play(0.2f);
    constexpr f32 kWay = 0.25f; // metres in a frame
    f32 before = 0, longest = 0, shortest = kWay;
    for (u32 frame = 0; frame < 30; ++frame)
    {
        if (frame % 6 == 0)
        {
            tell(flying, {0, -9, kWay * f32(frame)}, true);
        }
        if (frame == 0)
        {
            const ReleaseProjectilePayload release{.mPosition = {0, -9, 0}, .mVelocity = {0, 0, kWay / kFrame}};
            EntityMessage *message =
                CreateEntityMessage(MessageId::ReleaseProjectile, release, GenericProjectile::kClass);
            message->mTimeStamp = gFrameTimer.mGameClock - kLag;
            flying.HandleMessage(*message);
            ReleaseEntityMessage(message);
        }
        Play(kFrame);
        const f32 place = flying.GetPosition().z;
        longest = std::max(longest, place - before);
        shortest = std::min(shortest, place - before);
        before = place;
    }
    EXPECT_LT(longest, 1.3f * kWay);
    EXPECT_GT(shortest, 0.5f * kWay) << "it moves at once, and never waits for the next state";
}

TEST_F(Thrown, PlayerLaysWhatHeHasOnFlatGround)
{
    for (const NameHash item : {kMine, kTripmine})
    {
        Actor &placer = AddThrower(item);
        ASSERT_TRUE(GetItem(placer).CanUseNow());
        ASSERT_TRUE(GetItem(placer).RequestWeaponAction(1, 0));
        Play(0.3f);
        EXPECT_EQ(GetItem(placer).GetCount(), 2u);
        EXPECT_EQ(GetItem(placer).GetState(), ItemState::Ready);
        EXPECT_EQ(placer.mItems.FindItem(kItemGroup, item)->GetCount(), 2u);
        const Trap *laid = nullptr;
        for (const GamePhysicalObject *object : GetGamePhysicalObjects())
        {
            const bool isTrap = object->GetClassId() == Trap::kClass || object->GetClassId() == Tripmine::kClass;
            laid = isTrap ? static_cast<const Trap *>(object) : laid;
        }
        ASSERT_TRUE(laid);
        EXPECT_NEAR(laid->GetPosition().z, 2, 0.01f);
        EXPECT_NEAR(laid->GetPosition().y, 0, 0.01f);
        DestroyEntityAndNotify(placer);
        FlushDestroyQueue();
    }
}

TEST_F(Thrown, MinesAreNotArmedByAPause)
{
    Trap &mine = Lay(AddThrower(kMine), kMine, {0, 0, 10});
    gFrameTimer.mGameClock += 60; // it runs on in a pause
    EXPECT_FALSE(mine.IsArmed());
    Play(0.6f);
    EXPECT_TRUE(mine.IsArmed());
}

TEST_F(Thrown, WhoCannotThrowHasAllOfThemInBothHalves)
{
    enum class End
    {
        Cancels,
        GoesDown,
        LosesThem,
    };
    for (const End end : {End::Cancels, End::GoesDown, End::LosesThem})
    {
        Actor &thrower = AddThrower(kGrenade, kFirstPlayer);
        ActorClient &client = *thrower.FindClient();
        client.mFlags.mIsPlayerControlled = true; // he holds it until he lets go
        auto &grenade = static_cast<ThrownItem &>(GetItem(thrower));
        ASSERT_TRUE(grenade.RequestWeaponAction(1, 0));
        for (u32 frame = 0; frame < 60 && CountProjectiles() == 0; ++frame)
        {
            Play(kFrame);
        }
        ASSERT_EQ(CountProjectiles(), 1u);
        if (end == End::LosesThem)
        {
            ChangeInventoryItem(thrower.mItems, kItemGroup, kGrenade, -1);
        }
        else if (end == End::GoesDown)
        {
            client.SetCharacterPosture(Posture::Down, true);
        }
        else
        {
            grenade.RequestItemUse(false, 2);
        }
        Play(0.5f);
        EXPECT_EQ(CountProjectiles(), 0u) << u32(end);
        if (end != End::LosesThem)
        {
            EXPECT_EQ(GetItem(thrower).GetCount(), 3u) << u32(end);
            EXPECT_EQ(thrower.mItems.FindItem(kItemGroup, kGrenade)->GetCount(), 3u) << u32(end);
        }
        DestroyEntityAndNotify(thrower);
        FlushDestroyQueue();
    }
}

TEST_F(Thrown, GuestsWhoTakeOneBackHaveItAgain)
{
    Actor &guest = AddThrower(kGrenade, kFirstPlayer);
    const Item &grenade = *guest.mItems.FindItem(kItemGroup, kGrenade);
    GenericProjectile *held = LaunchThrownProjectile({.mItem = kGrenade}, guest);
    ASSERT_TRUE(held);
    EXPECT_EQ(LaunchThrownProjectile({.mItem = kGrenade}, guest), held); // again, before he could say that he had
    EXPECT_EQ(grenade.GetCount(), 2u);
    EntityMessage *message = CreateEntityMessage(MessageId::Destroy);
    message->mSenderMachine = 1;
    held->HandleMessage(*message);
    held->HandleMessage(*message);
    ReleaseEntityMessage(message);
    EXPECT_EQ(grenade.GetCount(), 3u);
}

TEST_F(Thrown, RecordsSurviveAnythingAndComeBackAsTheyWere)
{
    Actor &owner = AddThrower(kTripmine);
    const Trap &trap = Lay(owner, kTripmine, {1, 0, 2}, {3, 0, 4});
    MemoryStream first;
    trap.Write(first);
    const std::vector<u8> bytes(first.GetData().begin(), first.GetData().end());
    for (size_t length = 0; length <= bytes.size(); ++length)
    {
        Tripmine copy(kNoEntity);
        const std::vector<u8> cut(bytes.begin(), bytes.begin() + static_cast<std::ptrdiff_t>(length));
        MemoryStream stream(cut);
        copy.Read(stream);
        EXPECT_EQ(stream.HasFailed(), length < bytes.size()) << length;
        if (length == bytes.size())
        {
            MemoryStream second;
            copy.Write(second);
            EXPECT_EQ(std::vector<u8>(second.GetData().begin(), second.GetData().end()), bytes);
        }
    }
    // On another day the clock has restarted.
    Play(1);
    MemoryStream kept;
    trap.Write(kept);
    MemoryStream stream(kept.GetData());
    const f32 now = std::exchange(gFrameTimer.mScaledTime, 0.1f);
    Tripmine copy(kNoEntity);
    copy.Read(stream);
    EXPECT_TRUE(copy.IsArmed());
    gFrameTimer.mScaledTime = now;
    // Another machine sends what a character does.
    for (const MessageId id : {MessageId::LaunchProjectile,
                               MessageId::ReleaseProjectile,
                               MessageId::PlaceItem,
                               MessageId::Explosion,
                               MessageId::PackedExplosion})
    {
        for (u32 size = 1; size < 80; ++size)
        {
            EntityMessage *message = CreateEntityMessage(id, size);
            ASSERT_TRUE(message);
            __builtin_memset(message->mPayload, static_cast<int>(size * 37), size);
            ExplosionRecord blast;
            if (ReadExplosionRecord(*message, blast))
            {
                EXPECT_TRUE(std::isfinite(blast.mDamage + blast.mPosition.x)) << size;
            }
            owner.HandleMessage(*message);
            ReleaseEntityMessage(message);
        }
    }
    EXPECT_EQ(CountProjectiles(), 0u);
}

TEST_F(Thrown, ArcsOfWhatNeverLandsHaveAnEnd)
{
    ItemDefinition &grenade = const_cast<ItemDefinition &>(*FindOrCreateItemDefinition(kGrenade));
    const f32 fuse = std::exchange(grenade.mFuseTime, 1e30f);
    ThrowArc arc{.mDefinition = &grenade, .mStart = {500, 0, 0}, .mVelocity = {0, -5, 0}};
    UpdateThrowArc(arc);
    EXPECT_FALSE(arc.mHasLanded);
    EXPECT_LT(arc.mPoints[arc.mPointCount - 1].y, 1000);
    grenade.mFuseTime = fuse;
}
}
