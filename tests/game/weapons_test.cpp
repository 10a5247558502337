// A shooting range: what leaves the muzzle, and what it does.

#include "game/moves/moves.h"
#include "game/moves/player/player_object.h"
#include "game/weapons/bullet_path.h"
#include "game/weapons/model_emitter.h"
#include "physics/physics_body.h"
#include "physics/physics_world.h"
#include "tests/game/character_fixture.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace Kovra
{
namespace
{
constexpr u8 kReload = static_cast<u8>(FireMode::Reload), kAutomatic = static_cast<u8>(FireMode::Automatic),
             kSingle = static_cast<u8>(FireMode::Single);

class Weapons : public CharacterTest
{
protected:
    /// Adds a character who looks along +z with the weapon in his hands.
    static Actor &AddShooter(NameHash weapon, EntityId player = kNoEntity)
    {
        Actor &shooter = AddCharacter(player);
        ChangeInventoryItem(shooter.mItems, kWeaponGroup, weapon, 0);
        ActorClient *client = shooter.FindClient();
        client->mItems.SetAuthority(true); // like the character of this machine's player
        UseInventoryItem(*client->mItems.FindInventoryCategory(kWeaponGroup), weapon);
        Play(0.5f);
        return shooter;
    }

    static Firearm &GetGun(Actor &shooter, bool ofMirror = false)
    {
        return *static_cast<Firearm *>(ofMirror ? shooter.GetCurrentWeapon()
                                                : shooter.FindClient()->GetCurrentWeapon());
    }
};
}

TEST_F(Weapons, AiAsksItsMirrorAndTheBulletHurtsTheFirstOneInItsWay)
{
    Actor &shooter = AddShooter(kRifle);
    Actor &first = AddCharacter(kNoEntity, {0, 0, 10}), &second = AddCharacter(kNoEntity, {0, 0, 12});
    ASSERT_TRUE(GetGun(shooter, true).RequestWeaponAction(kSingle, 0));
    Play(0.2f);
    EXPECT_EQ(first.GetHealth(), 60);
    EXPECT_EQ(second.GetHealth(), 100);
    EXPECT_EQ(first.GetLastAttacker(), shooter.GetId());
    EXPECT_EQ(GetGun(shooter).GetClipRounds(), 9u);
    EXPECT_EQ(GetGun(shooter, true).GetClipRounds(), 9u);
}

TEST_F(Weapons, BulletOfAPlayerGoesThroughAndLosesPower)
{
    Actor &shooter = AddShooter(kRifle, kFirstPlayer);
    Actor *victims[] = {&AddCharacter(kNoEntity, {0, 0, 10}),
                        &AddCharacter(kNoEntity, {0, 0, 12}),
                        &AddCharacter(kNoEntity, {0, 0, 14}),
                        &AddCharacter(kNoEntity, {0, 0, 16})};
    gGameSettings.mOptions.mBulletDrop = false;
    const ActorClient *client = shooter.FindClient();
    FireShot(GetGun(shooter), client->GetPosition() + kWorldUp, {0, 0, 1}, 1);
    // A body without a model is 60 cm thick, which costs half of the rifle's power.
    const f32 expected[] = {60, 80, 100, 100};
    for (u32 i = 0; i < 4; ++i)
    {
        EXPECT_NEAR(victims[i]->GetHealth(), expected[i], 0.1f) << i;
    }
}

TEST_F(Weapons, FiresAsOftenAtAnyFrameRate)
{
    for (const u32 rate : {10, 30, 60, 144})
    {
        Actor &shooter = AddShooter(kGun);
        Firearm &gun = GetGun(shooter);
        const u32 before = gun.GetClipRounds();
        gun.HandlePlayerWeaponInput(true, true, false);
        Play(3, 1.0f / rate);
        EXPECT_NEAR(f32(before - gun.GetClipRounds()), 30, 1.5f) << rate;
        gun.HandlePlayerWeaponInput(false, false, false);
        Play(1);
        EXPECT_EQ(gun.GetState(), ItemState::Ready);
        DestroyEntityAndNotify(shooter);
        FlushDestroyQueue();
    }
}

TEST_F(Weapons, SingleShotsKeepTheirRateAndAreHardlyLate)
{
    for (const u32 rate : {10, 30, 60, 144})
    {
        Actor &shooter = AddShooter(kRifle);
        Firearm &gun = GetGun(shooter);
        const f32 frame = 1.0f / static_cast<f32>(rate);
        std::vector<f32> shots; // when they left
        u32 rounds = gun.GetClipRounds();
        for (f32 time = 0; shots.size() < 5 && time < 10; time += frame)
        {
            gun.HandlePlayerWeaponInput(true, true, false);
            Play(frame / 2, frame);
            if (gun.GetClipRounds() != rounds)
            {
                shots.push_back(time);
                rounds = gun.GetClipRounds();
            }
        }
        ASSERT_EQ(shots.size(), 5u) << rate;
        const f32 mean = (shots.back() - shots.front()) / 4;
        EXPECT_GE(mean, 0.5f - frame / 4) << rate;
        EXPECT_LE(mean, 0.5f + 4 * frame) << rate;
        DestroyEntityAndNotify(shooter);
        FlushDestroyQueue();
    }
}

TEST_F(Weapons, ReloadTakesWhatThereIsFromPlayersAlone)
{
    for (const bool isPlayers : {true, false})
    {
        Actor &shooter = AddShooter(kRifle, isPlayers ? kFirstPlayer : kNoEntity);
        Firearm &gun = GetGun(shooter);
        gun.SetClipRounds(3);
        gun.GetWeaponAmmoRecord()->mCount = 5;
        ASSERT_TRUE(gun.RequestWeaponAction(kReload, 0));
        Play(1);
        EXPECT_EQ(gun.GetClipRounds(), isPlayers ? 8u : 10u);
        EXPECT_EQ(gun.GetWeaponAmmoRecord()->GetCount(), 0u);
        EXPECT_EQ(GetGun(shooter, true).GetClipRounds(), gun.GetClipRounds());
        EXPECT_EQ(GetGun(shooter, true).GetState(), ItemState::Ready);
        DestroyEntityAndNotify(shooter);
        FlushDestroyQueue();
    }
}

TEST_F(Weapons, FullPocketsLeaveTheRestForTheClip)
{
    Firearm &gun = GetGun(AddShooter(kRifle, kFirstPlayer));
    AmmoRecord &ammo = *gun.GetWeaponAmmoRecord();
    gun.SetClipRounds(2);
    ammo.mCount = ammo.mMaximumCount - 3;
    EXPECT_EQ(gun.AddCountReportAdded(5), 5u);
    EXPECT_EQ(ammo.mCount, ammo.mMaximumCount);
    EXPECT_EQ(gun.GetClipRounds(), 4u);
    EXPECT_TRUE(gun.HasRoom());
    EXPECT_EQ(gun.AddCountReportAdded(100), 6u);
    EXPECT_FALSE(gun.HasRoom());
}

TEST_F(Weapons, HeldTriggerLoadsWhatIsEmptyAndRulesKeepAReserve)
{
    const BlueprintAttributeData least = BlueprintAttributeData::Integer(0xCD8CCA03, 20);
    const BlueprintData rules[] = {{0x0F08F1AF, 0, {&least, 1}}};
    const BlueprintCategoryData categories[] = {{0xC53E9AE1, rules, {}}};
    ChunkFileWriter file;
    WriteBlueprintsChunk(file, categories);
    MemoryStream stream(file.Finish());
    ASSERT_TRUE(ReadChunks(stream, "rules.asr"));

    Firearm &gun = GetGun(AddShooter(kGun, kFirstPlayer));
    Play(0.1f);
    EXPECT_EQ(gun.GetWeaponAmmoRecord()->GetCount(), 20u);
    gun.SetClipRounds(5);
    bool wasLoaded = false;
    for (u32 frame = 0; frame < 120; ++frame)
    {
        gun.HandlePlayerWeaponInput(true, frame == 0, false); // pressed once, and held
        Play(1.0f / 60, 1.0f / 60);
        wasLoaded |= gun.GetClipRounds() > 5;
    }
    EXPECT_TRUE(wasLoaded);
}

TEST_F(Weapons, SpreadStaysWithinItsCone)
{
    for (const Vector3 &aim : {Vector3{0, 0, 1}, {1, 0, 0}, {0.6f, -0.8f, 0}, {0, 1, 0}})
    {
        EXPECT_LT(Length3(ApplySpreadToDirection(aim, {0.5f, 0.5f}, 0) - aim), 1e-5f);
        for (const Vector2 &edge : {Vector2{1, 0}, {0, 1}, {-0.7071f, 0.7071f}})
        {
            const Vector3 shot = ApplySpreadToDirection(aim, edge, 0.05f);
            EXPECT_NEAR(std::acos(Dot3(shot, aim)), 0.05f, 0.001f);
        }
    }
}

TEST_F(Weapons, EmptyCasesLieOnLifts)
{
    LoadBoxModel("Case");
    ActorClient &player = *AddCharacter(kFirstPlayer).FindClient();
    CreateLocalPlayer();
    GiveToLocalPlayer(player);
    static const EntityCollisionShape kFloor({{-2, 2}, {0, 0.2f}, {-2, 2}});
    PhysicsComponent *lift = CreatePhysicsComponent(BodyKind::OwnerMoved);
    lift->SetPhysicsComponentShapeFromBox(&kFloor);
    lift->SetPhysicsBodyPosition({0, -3, 0});
    {
        ModelEmitter cases;
        cases.SpawnFromEmitter(player.GetId(), HashName("Case"), 1, {0, -4, 0}, {}, {});
        Play(1);
        const Span<PhysicsBody *const> bodies = GetActiveBodies();
        const auto isCase = [](const PhysicsBody *body) { return body->mKind == BodyKind::Free; };
        PhysicsBody *const *thrown = std::find_if(bodies.begin(), bodies.end(), isCase);
        ASSERT_NE(thrown, bodies.end());
        EXPECT_NEAR((*thrown)->mPosition.y, -3.3f, 0.05f);
    }
    DestroyPhysicsBody(lift);
    TakeFromLocalPlayer(player);
    DestroyLocalPlayer();
}
}
