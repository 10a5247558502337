// Flight of bullets and state of weapons over time, without a screen.

#include "effects/world/affectors.h"
#include "entity/messages/message_router.h"
#include "game/objects/explosion.h"
#include "game/objects/impacts.h"
#include "game/objects/object_hooks.h"
#include "game/weapons/ammo_record.h"
#include "game/weapons/bullet_path.h"
#include "render/materials/material_table.h"
#include "tests/game/character_fixture.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <random>

namespace Kovra
{
namespace
{
constexpr NameHash kStone = HashName("TestStone"), kWood = HashName("TestWood"), kMetal = HashName("TestMetal");
constexpr NameHash kRapid = HashName("Rapid");
constexpr f32 kWallDistance = 10;
constexpr f32 kHeight = -1.2f; // of all shots

struct Wall
{
    NameHash mSurface;
    f32 mThickness; // metres
};
constexpr Wall kWalls[] = {{kStone, 0.4f}, {kWood, 0.04f}, {kMetal, 0.015f}};

std::vector<ImpactRecord> sImpacts;
std::vector<ExplosionRecord> sBlasts;

class Ballistics : public CharacterTest
{
protected:
    void SetUp() override
    {
        CharacterTest::SetUp();
        LoadWalls();
        LoadSurfaces();
        sImpacts.clear();
        sBlasts.clear();
        // The rules of the game, which receive the impacts, aren't part of this test. So impacts are caught on the way.
        GameSetup setup;
        setup.mHostHandler = [](const EntityMessage &message)
        {
            ImpactRecord record;
            if (message.mId == MessageId::HitRecord && ReadImpactRecord(message, record))
            {
                sImpacts.push_back(record);
            }
            if (ExplosionRecord blast; message.mId == MessageId::Explosion && ReadExplosionRecord(message, blast))
            {
                sBlasts.push_back(blast);
            }
            return false;
        };
        setup.mClientHandler = [](const EntityMessage &) { return false; };
        setup.mIsNetworked = true;
        setup.mPlayerCapacity = 4;
        setup.mMachineSlots = 3;
        ASSERT_TRUE(StartNetworkGame(setup));
    }

    void TearDown() override
    {
        CharacterTest::TearDown();
        ClearMaterials(true);
        ResetAffectorPools();
    }

    /// Each wall stands across its own lane.
    static f32 GetLane(u32 wall) { return -24 + 16 * f32(wall); }

    static Actor &AddShooter(NameHash weapon, EntityId player = kNoEntity)
    {
        Actor &shooter = AddCharacter(player, {0, 0, -20});
        ChangeInventoryItem(shooter.mItems, kWeaponGroup, weapon, 0);
        ActorClient *client = shooter.FindClient();
        client->mItems.SetAuthority(true);
        UseInventoryItem(*client->mItems.FindInventoryCategory(kWeaponGroup), weapon);
        Play(0.5f);
        return shooter;
    }

    static Firearm &GetGun(Actor &shooter) { return *static_cast<Firearm *>(shooter.FindClient()->GetCurrentWeapon()); }

private:
    static void LoadWalls()
    {
        ShutdownPhysicsWorld();
        InitPhysicsWorld();
        Triangles triangles;
        AddFloor(triangles, {-40, 0, -40}, 40, 2);
        for (u32 i = 0; i < std::size(kWalls); ++i)
        {
            const size_t first = triangles.size();
            const f32 middle = GetLane(i);
            AddBox(triangles,
                   {{middle - 7, middle + 7}, {-4, 0}, {kWallDistance, kWallDistance + kWalls[i].mThickness}});
            for (size_t triangle = first; triangle < triangles.size(); ++triangle)
            {
                triangles[triangle].mSurface = kWalls[i].mSurface;
            }
        }
        LoadTestWorld(triangles);
    }

    static void LoadSurfaces()
    {
        using Data = BlueprintAttributeData;
        using namespace PenetrationAttribute;
        const auto make = [](f32 base, f32 perMetre)
        {
            return std::vector<Data>{Data::Float(kBaseCost, base),
                                     Data::Float(kCostPerMetre, perMetre),
                                     Data::Float(kRicochetCost, 60),
                                     Data::Float(kMinAngle, 70),
                                     Data::Float(kMaxAngle, 80),
                                     Data::Float(kDeflection, 0)};
        };
        const std::vector<Data> stone = make(40, 900), wood = make(12, 400), metal = make(25, 5000);
        const auto get = [](const std::vector<Data> &data) { return Span<const Data>(data); };
        LoadBlueprints(ActorAttribute::kSurfaceMaterial,
                       {{kStone, 0, get(stone)}, {kWood, 0, get(wood)}, {kMetal, 0, get(metal)}});
        for (const Wall &wall : kWalls)
        {
            MaterialRecord material;
            material.mHash = material.mPhysicalClass = wall.mSurface;
            bool isNew;
            ASSERT_TRUE(InsertMaterial(material, isNew));
        }
        using namespace WeaponAttribute;
        const Data rapid[] = {Data::Integer(kItemType, 3),
                              Data::Hash(kDamageType, kBullet),
                              Data::Hash(kAmmoType, kRounds),
                              Data::Float(kFireRate, 9.73f), // no shot falls on the end of a frame
                              Data::Float(kMinSpread, 0.5f),
                              Data::Float(kTargetSpread, 1.5f),
                              Data::Float(kMaxSpread, 5),
                              Data::Float(kSpreadPerShot, 0.9f),
                              Data::Float(kRecoveryDelay, 0.2f),
                              Data::Float(kSpreadRecoveryRate, 0.1f),
                              Data::Bool(kIsAutomatic, true),
                              Data::Integer(kPelletCount, 1),
                              Data::Integer(kClipCapacity, 500)};
        const Data rifle[] = {Data::Integer(kItemType, 1),
                              Data::Hash(kDamageType, kBullet),
                              Data::Hash(kAmmoType, kRounds),
                              Data::Float(kBaseDamage, 40),
                              Data::Float(kFireRate, 2),
                              Data::Integer(kPelletCount, 1),
                              Data::Integer(kClipCapacity, 10)};
        LoadBlueprints(kWeaponCategory,
                       {{kRapid, 0, {rapid, u32(std::size(rapid))}}, {kRifle, 0, {rifle, u32(std::size(rifle))}}});
    }
};
}

TEST_F(Ballistics, StoneStopsPlanksAndPlatesSlowAndFlatShotsGlanceOff)
{
    struct Row
    {
        const char *mName;
        u32 mWall;
        f32 mAngle; // degrees from the wall's normal
        f32 mPower;
        u32 mImpacts;
        f32 mDamage; // to somebody 2 metres behind the wall, of 40
    };
    constexpr Row kRows[] = {{"stone", 0, 0, 160, 1, 0},
                             {"stone, much power", 0, 0, 900, 1, 40 * (900 - 390 * 0.9f - 40) / 900},
                             {"stone, flat", 0, 85, 160, 1, 0},
                             {"plank", 1, 0, 160, 1, 40 * (160 - 0.03f * 400 - 12) / 160},
                             {"plank, weak", 1, 0, 20, 1, 0},
                             {"plank, next to no power", 1, 0, 0, 1, 0},
                             {"plate", 2, 0, 160, 1, 40 * (160 - 0.005f * 5000 - 25) / 160},
                             {"plate, weak", 2, 0, 40, 1, 0}};
    gGameSettings.mOptions.mBulletDrop = false;
    Actor &shooter = AddShooter(kRifle, kFirstPlayer);
    Firearm &gun = GetGun(shooter);
    for (const Row &row : kRows)
    {
        const f32 lane = GetLane(row.mWall);
        Actor &victim = AddCharacter(kNoEntity, {lane, 0, kWallDistance + 2});
        sImpacts.clear();
        gun.mPenetrationPower = row.mPower;
        const f32 angle = row.mAngle * kPi / 180;
        const Vector3 direction = {std::sin(angle), 0, std::cos(angle)};
        const Vector3 aim = {lane, kHeight, kWallDistance};
        FireShot(gun, aim - direction * 5, direction, 1);
        ASSERT_GE(sImpacts.size(), row.mImpacts) << row.mName;
        const bool comesOut = row.mDamage > 0; // and leaves a second mark there
        EXPECT_EQ(sImpacts.size() >= 2 && sImpacts[1].mPosition.z > kWallDistance, comesOut) << row.mName;
        EXPECT_LT(Length3(sImpacts[0].mPosition - aim), 0.01f) << row.mName;
        EXPECT_EQ(sImpacts[0].mMaterial, kWalls[row.mWall].mSurface) << row.mName;
        EXPECT_NEAR(100 - victim.GetHealth(), row.mDamage, 0.5f) << row.mName;
        DestroyEntityAndNotify(victim);
        FlushDestroyQueue();
    }
}

TEST_F(Ballistics, ExplosiveBulletsGoOffAtTheFirstThing)
{
    using Data = BlueprintAttributeData;
    const Data explosive[] = {Data::Bool(DamageTypeAttribute::kIsExplosive, true)};
    LoadBlueprints(kDamageTypeCategory, {{kBase, 0, {}}, {kBullet, kBase, {}}, {HashName("Shell"), kBase, explosive}});
    BuildDamageTypeIndex();
    Actor &shooter = AddShooter(kRifle, kFirstPlayer);
    Firearm &gun = GetGun(shooter);
    gun.mPenetrationPower = 900; // would go through all of them
    gun.mDamageType = HashName("Shell");
    for (u32 wall = 0; wall < std::size(kWalls); ++wall)
    {
        sBlasts.clear();
        sImpacts.clear();
        FireShot(gun, {GetLane(wall), kHeight, 0}, {0, 0, 1}, 3);
        ASSERT_EQ(sBlasts.size(), 1u) << wall;
        EXPECT_EQ(sImpacts.size(), 1u) << wall;
        EXPECT_NEAR(sBlasts[0].mPosition.z, kWallDistance, 0.05f) << wall;
        EXPECT_EQ(sBlasts[0].mInstigator, shooter.GetId());
        EXPECT_EQ(sBlasts[0].mShot, 3);
    }
}

TEST_F(Ballistics, FarShotsFallAndDriftWithTheWind)
{
    Actor &shooter = AddShooter(kRifle, kFirstPlayer);
    Firearm &gun = GetGun(shooter);
    gun.GetWeaponAmmoRecord()->mWindFactor = 1;
    using Data = BlueprintAttributeData;
    const Data rules[] = {Data::Bool(BallisticRule::kWind, true)};
    LoadBlueprints(HashName("GameRules"), {{HashName("medium"), 0, rules}});
    const i32 wind = AllocateWindAffector();
    struct Row
    {
        bool mFalls;
        i32 mWindOption;
        Vector3 mWind;
        Vector3 mOff; // from where he aims, after a quarter of a second
    };
    const Row rows[] = {{false, 0, {8, 0, 0}, {}},
                        {true, 0, {8, 0, 0}, {0, 0.3125f, 0}},
                        {false, -1, {8, 0, 0}, {0.25f, 0, 0}},
                        {false, -1, {0, 0, 8}, {}},
                        {true, -1, {-8, 0, 3}, {-0.25f, 0.3125f, 0}}};
    for (const Row &row : rows)
    {
        gGameSettings.mOptions.mBulletDrop = row.mFalls;
        gGameSettings.mOptions.mWindStrength = row.mWindOption;
        SetWindVector(wind, row.mWind);
        SumWinds();
        Vector3 position = {0, -20, 0}, direction = {0, 0, 1};
        f32 speed = 300;
        for (u32 step = 0; step < 3; ++step)
        {
            RayHit hit;
            StepBullet(gun, shooter.GetId(), position, direction, 25, speed, hit);
        }
        EXPECT_LT(Length3(position - Vector3{0, -20, 75} - row.mOff), 0.01f)
            << row.mFalls << row.mWindOption << " " << row.mWind.x;
    }
}

TEST_F(Ballistics, TenSecondsOfFireAreTheSameAtAnyFrameRate)
{
    struct Result
    {
        u32 mRounds;
        f32 mSpread;
    };
    std::vector<Result> results;
    for (const u32 rate : {10, 30, 60, 144})
    {
        Actor &shooter = AddShooter(kRapid);
        Firearm &gun = GetGun(shooter);
        const u32 before = gun.GetClipRounds();
        gun.HandlePlayerWeaponInput(true, true, false);
        for (u32 frame = 0; frame < 10 * rate; ++frame)
        {
            Play(0.5f / f32(rate), 1.0f / f32(rate));
        }
        results.push_back({before - gun.GetClipRounds(), gun.GetSpread()});
        DestroyEntityAndNotify(shooter);
        FlushDestroyQueue();
    }
    for (const Result &result : results)
    {
        EXPECT_EQ(result.mRounds, 98u);
        EXPECT_FLOAT_EQ(result.mSpread, results[0].mSpread);
    }
}

TEST_F(Ballistics, MindsFireAutomaticallyUntilTheyAreToldToStop)
{
    Actor &shooter = AddShooter(kRapid);
    Firearm &gun = GetGun(shooter);
    const u32 before = gun.GetClipRounds();
    ASSERT_TRUE(gun.RequestWeaponAction(static_cast<u8>(FireMode::Automatic), 0));
    Play(2);
    EXPECT_GT(before - gun.GetClipRounds(), 15u);
    EXPECT_EQ(shooter.mItems.FindItem(kWeaponGroup, kRapid)->GetUnits(), gun.GetClipRounds()) << "his copy does, too";
    gun.RequestItemUse(false, 0);
    Play(0.2f);
    const u32 left = gun.GetClipRounds();
    Play(1);
    EXPECT_EQ(gun.GetClipRounds(), left);
}

TEST_F(Ballistics, ShotsMayTakeAwayTheWeaponThatFiresThem)
{
    Actor &shooter = AddShooter(kRapid);
    shooter.FindClient()->mFlags.mAimsThroughSight = true;
    const ObjectHooks hooks = gObjectHooks;
    gObjectHooks.mAimShot = [](EntityId id, const Vector3 &, Vector3 &)
    {
        ChangeInventoryItem(FindActor(id)->mItems, kWeaponGroup, kRapid, -1); // as a death by his own shot does
        return false;
    };
    ASSERT_TRUE(GetGun(shooter).RequestWeaponAction(static_cast<u8>(FireMode::Single), 0));
    Play(0.5f);
    gObjectHooks = hooks;
    EXPECT_EQ(shooter.FindClient()->GetCurrentWeapon(), nullptr);
}

TEST_F(Ballistics, AllRoundsOfAWeaponThatIsTakenAreHis)
{
    Actor &taker = AddCharacter(kFirstPlayer);
    ChangeInventoryItem(taker.mItems, kWeaponGroup, kRifle, 14); // its clip holds 10
    for (const ItemHolder *holder : {&taker.mItems, &taker.FindClient()->mItems})
    {
        const Item *rifle = holder->FindItem(kWeaponGroup, kRifle);
        ASSERT_TRUE(rifle);
        EXPECT_EQ(rifle->GetUnits(), 10u);
        ASSERT_TRUE(holder->FindAmmo(kRounds));
        EXPECT_EQ(holder->FindAmmo(kRounds)->GetCount(), 4u);
    }
}

// The mirror receives everything late, and some things twice.

namespace
{
struct HeldMessage
{
    EntityMessage *mMessage;
    f32 mTime;
};
std::deque<HeldMessage> sHeld;
std::mt19937 sDice;
f32 sDelay;
bool sIsReleasing;

bool HoldItemMessage(const EntityMessage &message)
{
    const bool isOfItem = message.mId == MessageId::ItemSelection || message.mId == MessageId::ItemStep ||
                          message.mId == MessageId::AmmoState || message.mId == MessageId::SelectItem;
    if (!isOfItem || sIsReleasing)
    {
        return false;
    }
    for (u32 copies = sDice() % 4 == 0 ? 2 : 1; copies > 0; --copies)
    {
        const f32 time = gFrameTimer.mGameClock + sDelay * f32(sDice() % 100) / 100;
        sHeld.push_back({CloneEntityMessage(message), sHeld.empty() ? time : std::max(time, sHeld.back().mTime)});
    }
    return true;
}

void ReleaseItemMessages()
{
    sIsReleasing = true;
    while (!sHeld.empty() && sHeld.front().mTime <= gFrameTimer.mGameClock)
    {
        PostEntityMessage(sHeld.front().mMessage);
        sHeld.pop_front();
    }
    sIsReleasing = false;
}
}

TEST_F(Ballistics, CopiesOfAnItemAgreeHoweverLateTheyHearOfIt)
{
    gMessageHooks.mWorldMessage = HoldItemMessage;
    for (const f32 delay : {0.02f, 0.1f, 0.3f})
    {
        for (u32 seed = 0; seed < 8; ++seed)
        {
            sDice.seed(seed);
            sDelay = 0;
            Actor &owner = AddShooter(kRifle, kFirstPlayer);
            ChangeInventoryItem(owner.mItems, kWeaponGroup, kRapid, 0);
            InventoryCategory &group = *owner.FindClient()->mItems.FindInventoryCategory(kWeaponGroup);
            owner.FindClient()->mItems.FindOrCreateAmmo(kRounds)->mCount = 900;
            sDelay = delay;
            const auto frame = []
            {
                Play(kFrame / 2);
                ReleaseItemMessages();
            };
            for (u32 i = 0; i < 400; ++i)
            {
                auto *weapon = static_cast<Firearm *>(group.GetCurrentItem());
                const u32 wish = sDice() % 12;
                if (weapon && wish < 6)
                {
                    weapon->HandlePlayerWeaponInput(wish < 4, wish < 2, wish == 5);
                }
                else if (wish == 11)
                {
                    UseInventoryItem(group, sDice() % 2 ? kRifle : kRapid);
                }
                frame();
            }
            for (Item *item : group.GetItems())
            {
                static_cast<Firearm *>(item)->HandlePlayerWeaponInput(false, false, false);
            }
            for (u32 i = 0; i < u32((2.5f + delay) / kFrame); ++i) // a reload may still run, and then a second
            {
                frame();
            }
            const InventoryCategory &mirror = *owner.mItems.FindInventoryCategory(kWeaponGroup);
            EXPECT_TRUE(sHeld.empty());
            EXPECT_EQ(mirror.GetCurrentItem()->GetId(), group.GetCurrentItem()->GetId());
            for (const Item *item : group.GetItems())
            {
                const Item *copy = mirror.FindItem(item->GetId());
                EXPECT_EQ(copy->GetState(), item->GetState()) << delay << " " << seed;
                EXPECT_EQ(copy->GetUnits(), item->GetUnits()) << delay << " " << seed;
                EXPECT_TRUE(item->GetState() == ItemState::Ready || item->GetState() == ItemState::Stowed);
            }
            DestroyEntityAndNotify(owner);
            FlushDestroyQueue();
        }
    }
}
}
