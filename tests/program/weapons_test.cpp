// Each weapon in a character's hands: drawn, aimed, fired, loaded and put away.

#include "audio/sounds/sound_events.h"
#include "frontend/hud/hud_effects.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/appearance.h"
#include "game/characters/loadout.h"
#include "game/characters/reference_points.h"
#include "game/weapons/bullet_path.h"
#include "game/weapons/firearm.h"
#include "game/weapons/scope_readings.h"
#include "game/weapons/weapon_attributes.h"
#include "physics/physics_component.h"
#include "play/game_settings.h"
#include "render/core/view.h"
#include "render/screen/layers/effect_stacks.h"
#include "resources/blueprints/blueprints.h"
#include "resources/text/text_tables.h"
#include "resources/textures/tiles.h"
#include "tests/program/fort_people.h"
#include "tests/program/look.h"
#include "tests/program/player.h"

namespace Kovra
{
namespace
{
constexpr f32 kFrame = 1.0f / 20;
constexpr u8 kReload = static_cast<u8>(FireMode::Reload), kSingle = static_cast<u8>(FireMode::Single);

/// Adds a character who stands in front of the player's camera and looks to the side.
Actor &AddShooter(const Vector3 &place, const Vector3 &direction)
{
    auto *shooter = new Actor(kNoEntity);
    shooter->mBlueprintName = HashName("Soldier");
    shooter->ApplyBlueprint(*FindBlueprint(kActorCategory, shooter->mBlueprintName));
    for (const char *weapon : {"rifle", "pistol", "submachine_gun", "shotgun"})
    {
        ChangeInventoryItem(shooter->mItems, kWeaponGroup, HashName(weapon), 0);
    }
    shooter->ChooseSkin();
    shooter->SetTransform(place, MatrixFromDirection(direction), false);
    shooter->ReapplyState();
    shooter->ReplicateState(kNoEntity, true);
    return *shooter;
}

Vector3 FindHand(const ActorClient &person, const char *hand)
{
    Vector3 place;
    EXPECT_TRUE(GetEntityLocatorTransform(person.GetId(), HashName(hand), &place, nullptr));
    return place;
}
}

/// Each weapon needs entries in several tables of data/, and nothing else reports missing ones.
static void ExpectWeaponsAreWhole()
{
    FindAllWeapons();
    for (const LoadoutPlace place : {LoadoutPlace::Rifle, LoadoutPlace::Pistol, LoadoutPlace::Second})
    {
        for (u32 i = 0; const NameHash name = GetLoadoutWeapon(place, i); ++i)
        {
            const Blueprint *weapon = FindBlueprint(kWeaponCategory, name);
            SCOPED_TRACE(GetBlueprintString(weapon, WeaponAttribute::kDisplayName, "a weapon without a name"));
            EXPECT_TRUE(FindText(HashName(Names::kMenuTexts), name)) << "what it is called";
            EXPECT_TRUE(FindTextureTile(name)) << "its picture";
            EXPECT_TRUE(FindSoundEvent(GetBlueprintInt(weapon, WeaponSound::kShot, 0))) << "its shot";
            const auto hasShake = [weapon](NameHash attribute)
            { return FindBlueprint(HashName("Shakes"), GetBlueprintInt(weapon, attribute, 0)) != nullptr; };
            EXPECT_TRUE(hasShake(WeaponAttribute::kShake)) << "how it shakes the camera";
            EXPECT_TRUE(hasShake(WeaponAttribute::kEachShotShake) ||
                        !GetBlueprintBool(weapon, WeaponAttribute::kIsAutomatic, false))
                << "how each of its shots does";
        }
    }
}

TEST(WeaponsInTheFort, AreHeldAimedFiredLoadedAndPutAway)
{
    GameDriver game({.mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    ExpectWeaponsAreWhole();
    EmptyTheFort(game);
    ActorClient &player = *FindLocalPlayerActor();
    FindActor(player.GetId())->Teleport({-2, 0, -9}, {});
    game.Wait(1.5f, kFrame);
    const ThirdPersonCamera &camera = *player.GetCharacterCamera();
    const Vector3 ahead = Normalised({camera.mOrientation.GetForward().x, 0, camera.mOrientation.GetForward().z});
    const Vector3 side = camera.mOrientation.GetRight();
    Actor &shooter = AddShooter(player.GetPosition() + ahead * 1.2f + side * 0.75f, side);
    game.Wait(0.5f, kFrame);
    ActorClient &client = *shooter.FindClient();
    const auto show = [&](const std::string &name) { Look(game, name.c_str()); };
    for (const char *name : {"rifle", "pistol", "submachine_gun", "shotgun"})
    {
        InventoryCategory &group = *client.mItems.FindInventoryCategory(kWeaponGroup);
        shooter.mFlags.mAimsThroughSight = false;
        client.mFlags.mIsAiDriven = false; // he does as he is told
        client.SetLookDirection(side);
        UseInventoryItem(group, HashName(name));
        game.Wait(1.2f, kFrame);
        auto &weapon = *static_cast<Firearm *>(client.GetCurrentWeapon());
        ASSERT_EQ(weapon.GetId(), HashName(name));
        ASSERT_EQ(weapon.GetState(), ItemState::Ready);
        const std::string prefix = std::string("weapon_") + name;
        const bool isFirst = weapon.mClassCode < 2; // the others are held and loaded as the rifle is
        if (isFirst)
        {
            show(prefix + "_held");
        }

        shooter.mFlags.mAimsThroughSight = true;
        game.Wait(0.6f, kFrame);
        const f32 hands = Length3(FindHand(client, "LeftHand") - FindHand(client, "RightHand"));
        EXPECT_EQ(hands < 0.17f, weapon.mItemType == 2) << name << " " << hands;
        Vector3 muzzle;
        Matrix3 barrel;
        ASSERT_TRUE(weapon.FindPlace(kMuzzleLocator, muzzle, barrel)) << name;
        EXPECT_GT(Dot3(barrel.GetForward(), side), 0.97f) << name;
        EXPECT_LT(std::fabs(muzzle.y - GetCharacterUpperPoint(client).y), 0.25f) << name;
        const u32 rounds = weapon.GetClipRounds();
        EXPECT_TRUE(weapon.RequestWeaponAction(kSingle, 0)) << name;
        show(prefix + "_fired");
        game.Wait(1.3f, kFrame);
        EXPECT_EQ(weapon.GetClipRounds(), rounds - 1) << name;
        if (isFirst)
        {
            shooter.mFlags.mAimsThroughSight = false;
            EXPECT_TRUE(weapon.RequestWeaponAction(kReload, 0)) << name;
            game.Wait(0.8f, kFrame);
            show(prefix + "_loaded");
            game.Wait(2.2f, kFrame);
            EXPECT_EQ(weapon.GetClipRounds(), rounds) << name;
        }
    }
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(WeaponsInTheFort, HitsBreakOffTheBurstsOfOthers)
{
    GameDriver game({.mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    EmptyTheFort(game);
    Actor &shooter = AddShooter({-2, 0, -9}, {0, 0, 1});
    game.Wait(0.5f, kFrame);
    ActorClient &client = *shooter.FindClient();
    UseInventoryItem(*client.mItems.FindInventoryCategory(kWeaponGroup), HashName("submachine_gun"));
    game.Wait(1.2f, kFrame);
    auto &weapon = *static_cast<Firearm *>(client.GetCurrentWeapon());
    ASSERT_EQ(weapon.GetId(), HashName("submachine_gun"));
    constexpr u32 kBurst = 12; // ten a second
    auto &tuning = const_cast<FirearmTuning &>(weapon.GetTuning());
    tuning.mBurstMin = tuning.mBurstMax = kBurst;
    const auto countShots = [&](bool isHit, bool isAiDriven)
    {
        shooter.SetHealth(shooter.GetMaximumHealth());
        weapon.SetClipRounds(30);
        client.mFlags.mIsAiDriven = isAiDriven;
        EXPECT_TRUE(weapon.RequestWeaponAction(kSingle, 0));
        game.Wait(0.4f, kFrame);
        if (isHit)
        {
            DamageEvent event = MakeDamageEvent(HashName("Bullet"), shooter.GetId(), 5);
            event.mBone = 3;
            event.mDirection = {0, 0, 1};
            SendDamageEvent(event);
        }
        game.Wait(2, kFrame);
        EXPECT_EQ(weapon.GetState(), ItemState::Ready);
        return 30 - weapon.GetClipRounds();
    };
    EXPECT_EQ(countShots(false, true), kBurst);
    EXPECT_EQ(countShots(true, false), kBurst) << "players hold on";
    const u32 shots = countShots(true, true);
    EXPECT_GT(shots, 1u);
    EXPECT_LT(shots, 7u);
    EXPECT_EQ(game.TakeOutput(), "");
}

/// At the distance from which the dead strike. From the hip, the muzzle points past them.
TEST(WeaponsInTheFort, HitWhoStandsAtArmsLength)
{
    GameDriver game({.mWidth = 160, .mHeight = 90, .mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    EmptyTheFort(game);
    game.Wait(1.5f);
    Actor &me = *FindActor(FindLocalPlayerActor()->GetId());
    const ActorClient &soldier = *FindLocalPlayerActor();
    me.mDowned.mIsInvulnerable = true;
    game.PressKey('2');
    game.Wait(1, kFrame);
    u32 hits = 0;
    for (const f32 distance : {1.2f, 1.7f, 2.3f})
    {
        for (f32 angle = 0; angle < 2 * kPi; angle += 2.2f)
        {
            const Vector3 place = At(0, -9, 0);
            me.Teleport(place, {});
            game.Wait(0.2f, kFrame);
            Actor &enemy = AddEnemy("Drudge", place + Vector3{std::sin(angle), 0, std::cos(angle)} * distance);
            for (u32 frame = 0; frame < 20; ++frame) // the camera swings round him
            {
                ThirdPersonCamera &camera = *soldier.GetCharacterCamera();
                camera.SetCameraLookDirection(Normalised(enemy.GetPosition() + kWorldUp * 1.2f - camera.mPosition));
                game.Frame(kFrame);
            }
            const f32 health = enemy.GetHealth();
            game.Click();
            game.Wait(0.2f, kFrame);
            hits += enemy.GetHealth() < health;
            DestroyEntityAndNotify(enemy);
        }
        game.PressKey('R');
        game.Wait(2, kFrame);
    }
    EXPECT_GE(hits, 7u) << "of 9: some have just bent down";
}

/// Pictures to look at after changes to weapons: build/pictures/arms_*.png.
TEST(WeaponsInTheFort, DISABLED_Looks)
{
    GameDriver game({.mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    EmptyTheFort(game);
    ActorClient &player = *FindLocalPlayerActor();
    FindActor(player.GetId())->Teleport({-2, 0, -9}, {});
    game.Wait(1.5f, kFrame);
    const ThirdPersonCamera &camera = *player.GetCharacterCamera();
    const Vector3 ahead = Normalised({camera.mOrientation.GetForward().x, 0, camera.mOrientation.GetForward().z});
    const Vector3 side = camera.mOrientation.GetRight();
    Actor &shooter = AddShooter(player.GetPosition() + ahead * 1.2f + side * 0.75f, side);
    game.Wait(0.5f, kFrame);
    ActorClient &client = *shooter.FindClient();
    client.mFlags.mIsAiDriven = false;
    client.SetLookDirection(side);
    for (const char *name : {"rifle", "pistol", "submachine_gun", "shotgun"})
    {
        u32 number = 0;
        const auto show = [&](f32 seconds)
        {
            game.Wait(seconds, kFrame);
            Look(game, ("arms_" + std::string(name) + "_" + std::to_string(10 + number++)).c_str());
        };
        UseInventoryItem(*client.mItems.FindInventoryCategory(kWeaponGroup), HashName(name));
        show(0.25f);
        show(0.25f);
        show(1.2f);
        shooter.mFlags.mAimsThroughSight = true;
        show(0.8f);
        auto &weapon = *static_cast<Firearm *>(client.GetCurrentWeapon());
        weapon.RequestWeaponAction(kSingle, 0);
        show(0);
        show(0.35f);
        game.Wait(1, kFrame);
        shooter.mFlags.mAimsThroughSight = false;
        weapon.RequestWeaponAction(kReload, 0);
        for (u32 step = 0; step < 4; ++step)
        {
            show(0.5f);
        }
        game.Wait(2, kFrame);
    }
}

TEST(WeaponsInTheFort, ShotsThrowTheViewUpAndScopesTellTheWay)
{
    GameDriver game({.mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    EmptyTheFort(game);
    ActorClient &player = *FindLocalPlayerActor();
    FindActor(player.GetId())->Teleport({-2, 0, -9}, {});
    game.Wait(1.5f, kFrame);

    const f32 level = player.GetAimDirection().y;
    f32 highest = level;
    game.Click(); // the rifle
    for (u32 frame = 0; frame < 20; ++frame)
    {
        game.Frame();
        highest = std::min(highest, player.GetAimDirection().y);
    }
    EXPECT_LT(highest, level - 0.008f);
    game.Wait(1.2f, kFrame);
    EXPECT_NEAR(player.GetAimDirection().y, level, 0.002f);

    game.Click(2); // through the scope
    game.Wait(1, kFrame);
    const ScopeReadings &readings = GetScopeReadings();
    EXPECT_TRUE(readings.mHits);
    EXPECT_GT(readings.GetLastRange(), 5);
    EXPECT_NEAR(readings.GetLastRange(), Length3(readings.mImpact - GetCurrentView().mPosition), 0.7f);
    // Shots start at the player's eye, or they would hit the parapet that he looks over. In matches, too.
    for (const bool isMatch : {false, true})
    {
        gGameSettings.mIsCampaign = !isMatch;
        gGameSettings.mIsAdversarial = isMatch;
        const RenderView &view = GetCurrentView();
        Vector3 origin, direction;
        static_cast<const Firearm *>(player.GetCurrentWeapon())->ComputeShotOrigin(origin, direction);
        const Vector3 way = ToLocal(view.mOrientation, origin - view.mPosition);
        EXPECT_LT(std::hypot(way.x, way.y), 0.001f);
        EXPECT_LT(std::fabs(way.z), 0.3f) << "not before the muzzle";
    }
    gGameSettings.mIsCampaign = true;
    gGameSettings.mIsAdversarial = false;
    // While he concentrates, the surroundings fade.
    const auto isPale = [] { return GetScreenEffectSetWeight(HashName(kPalePicture)) > 0.4f; };
    game.HoldKey(kKeyLeftShift, 0.05f);
    game.Wait(1, kFrame);
    EXPECT_TRUE(isPale());
    game.HoldKey(kKeyLeftShift, 0.05f);
    game.Wait(1, kFrame);
    EXPECT_FALSE(isPale());
    game.Click(2);
    game.Wait(0.5f, kFrame);
    EXPECT_LT(readings.GetLastRange(), 0);
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(WeaponsInTheFort, RunnersAreHitWhereTheBulletMeetsThem)
{
    GameDriver game({.mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    EmptyTheFort(game);
    ActorClient &player = *FindLocalPlayerActor();
    FindActor(player.GetId())->Teleport({-2, 0, -9}, {});
    ChangeInventoryItem(FindActor(player.GetId())->mItems, kWeaponGroup, HashName("shotgun"), 0);
    game.Wait(1.5f, kFrame);
    gGameSettings.mOptions.mBulletDrop = false;
    gGameSettings.mOptions.mWindStrength = 0;
    constexpr Vector3 kRun = {5.5f, 0, 0};
    struct Case
    {
        const char *mWeapon;
        f32 mDistance;
        NameHash mAim;
        bool mLeads;
        bool mKills;
    };
    const Case cases[] = {{"rifle", 30, BoneName::kEyes, true, true},
                          {"rifle", 60, BoneName::kEyes, true, true},
                          {"rifle", 120, BoneName::kEyes, true, true},
                          {"rifle", 200, BoneName::kEyes, true, true},
                          {"rifle", 120, BoneName::kEyes, false, false},
                          {"shotgun", 8, GetHatLocator(), true, false}}; // off his helmet
    for (const Case &shot : cases)
    {
        Actor &runner = AddEnemy("Rifleman", player.GetPosition() + Vector3{0, 0, 7});
        const EntityId id = runner.GetId();
        game.Wait(0.2f, kFrame);
        const ActorClient &client = *FindActorClient(id);
        const auto &gun = static_cast<const Firearm &>(*player.mItems.FindItem(kWeaponGroup, HashName(shot.mWeapon)));
        client.GetPhysicsComponent()->SetPhysicsComponentVelocities(kRun, {});
        Vector3 aim;
        ASSERT_TRUE(GetEntityLocatorTransform(id, shot.mAim, &aim, nullptr));
        const Vector3 facing = Normalised(client.GetFacing() + kWorldUp * 0.8f); // over the walls
        const Vector3 muzzle = aim + facing * shot.mDistance;
        aim += kRun * (shot.mLeads ? shot.mDistance / gun.GetTuning().mBulletSpeed : 0);
        const f32 health = runner.GetHealth();
        FireShot(gun, muzzle, Normalised(aim - muzzle), 1);
        Actor *rest = FindActor(id);
        const std::string name = shot.mWeapon + std::to_string(shot.mDistance);
        EXPECT_EQ(!rest || rest->GetHealth() <= 0, shot.mKills) << name;
        EXPECT_TRUE(shot.mKills || (rest && rest->GetHealth() == health)) << name;
        if (rest)
        {
            DestroyEntityAndNotify(*rest);
        }
        game.Wait(0.1f, kFrame);
    }
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(WeaponsInTheFort, HelmetsTurnShotsFromAfarAndAimIsHelpedNearBy)
{
    GameDriver game({.mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    EmptyTheFort(game);
    ActorClient &player = *FindLocalPlayerActor();
    FindActor(player.GetId())->Teleport({-2, 0, -9}, {});
    ChangeInventoryItem(FindActor(player.GetId())->mItems, kWeaponGroup, HashName("shotgun"), 0);
    game.Wait(1.5f, kFrame);

    struct Case
    {
        const char *mWeapon;
        f32 mDistance; // of a shotgun 6 metres are enough
        NameHash mAim;
        bool mHurts;
    };
    const Case cases[] = {{"shotgun", 8, GetHatLocator(), false},
                          {"shotgun", 8, BoneName::kEyes, true},
                          {"shotgun", 4, GetHatLocator(), true},
                          {"rifle", 8, GetHatLocator(), true}};
    for (const Case &shot : cases)
    {
        const EntityId id = AddEnemy("Rifleman", player.GetPosition() + Vector3{0, 0, 7}).GetId();
        game.Wait(0.2f, kFrame);
        Vector3 place;
        ASSERT_TRUE(GetEntityLocatorTransform(id, shot.mAim, &place, nullptr));
        const Vector3 facing = FindActorClient(id)->GetFacing();
        const f32 health = FindActor(id)->GetHealth();
        const Item *gun = player.mItems.FindItem(kWeaponGroup, HashName(shot.mWeapon));
        FireShot(static_cast<const Firearm &>(*gun), place + facing * shot.mDistance, -facing, 1);
        Actor *rest = FindActor(id);
        EXPECT_EQ(!rest || rest->GetHealth() < health, shot.mHurts) << shot.mWeapon << " " << shot.mDistance;
        if (rest)
        {
            DestroyEntityAndNotify(*rest);
        }
        game.Wait(0.1f, kFrame);
    }

    const Matrix3 view = GetCurrentView().mOrientation;
    const Vector3 ahead = Normalised({view.GetForward().x, 0, view.GetForward().z});
    const Vector3 beside = player.GetPosition() + ahead * 2.5f + view.GetRight() * 0.9f;
    const ActorClient &enemy = *AddEnemy("Drudge", beside).FindClient();
    game.Frame();
    for (const bool isHelped : {true, false})
    {
        gGameSettings.mOptions.mAimAssist = isHelped;
        Vector3 origin, direction;
        static_cast<const Firearm *>(player.GetCurrentWeapon())->ComputeShotOrigin(origin, direction);
        const f32 aim = Dot3(direction, Normalised(GetCharacterMiddlePoint(enemy) - origin));
        EXPECT_EQ(aim > 0.9999f, isHelped) << aim;
    }
    DestroyEntityAndNotify(*FindActor(enemy.GetId()));

    // An enemy directly in front of the muzzle is hit, too.
    FeedMouseButton(1, true);
    game.Wait(0.8f, kFrame);
    const Actor &close = AddEnemy("Captain", player.GetPosition() + ahead * 0.8f);
    ThirdPersonCamera &camera = *player.GetCharacterCamera();
    for (u32 frame = 0; frame < 8; ++frame) // it moves as it turns
    {
        game.Frame();
        camera.SetCameraLookDirection(Normalised(GetCharacterMiddlePoint(*close.FindClient()) - camera.mPosition));
    }
    game.Click();
    game.Wait(0.1f, kFrame);
    FeedMouseButton(1, false);
    EXPECT_LT(close.GetHealth(), close.GetMaximumHealth());
    EXPECT_EQ(game.TakeOutput(), "");
}
}
