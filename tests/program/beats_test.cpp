// Pictures of the mission as its player sees it. Started by hand, for developers who change the mission.

#include "ai/characters/character_controller.h"
#include "ai/perception/character_brain.h"
#include "core/maths/scalar.h"
#include "data/fort/cart.h"
#include "data/fort/fort_objectives.h"
#include "data/fort/fort_plan.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/core/class_instance_table.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/message_router.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/damage_event.h"
#include "game/characters/players.h"
#include "game/objects/containers/container_entity.h"
#include "game/weapons/firearm.h"
#include "game/weapons/item.h"
#include "render/core/view_drivers.h"
#include "tests/program/fighter.h"
#include "tests/program/fort_people.h"
#include "tests/program/look.h"

#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <map>

namespace Kovra
{
namespace
{
class Beats
{
public:
    GameDriver mGame{{.mWidth = 1280, .mHeight = 720, .mShadowDetail = 3, .mHasEffects = true, .mDrawsWorld = false}};

    static Objective &GetHold() { return *GetObjectives().FindClassInstance(HoldLampObjective); }

    void Put(const Vector3 &place, const Vector3 &looksAt)
    {
        const Vector3 way = Normalised(looksAt - place - kWorldUp * 1.6f);
        gLogicHooks.mPlaceObject(FindLocalCharacter(), place, MatrixFromDirection(way));
        mGame.Wait(0.2f);
        FindLocalPlayerActor()->GetCharacterCamera()->SetCameraLookDirection(way);
        mGame.Wait(0.5f);
        FindActor(FindLocalCharacter())->SetHealth(100);
    }

    void Complete(u32 objective)
    {
        SendEntityMessage(GetHold(), CreateEntityMessage(MessageId::CompleteObjective), objective);
        mGame.Wait(0.5f);
    }

    /// Moves on to a time of the last objective, in seconds after the lamp was lit.
    void GoTo(f32 time)
    {
        SetRate(10);
        EXPECT_TRUE(mGame.WaitUntil([time] { return 360 - GetHold().GetTimeLeft() >= time; }));
        SetRate(1);
    }

    /// Takes a picture through a separate camera.
    void LookFrom(const Vector3 &eye, const Vector3 &target, const char *name, f32 fov = kDefaultVerticalFov)
    {
        ASSERT_TRUE(mGame.Run("Player.FlyCam 1"));
        ApplyCamera({eye, MatrixFromDirection(Normalised(target - eye)), fov});
        Look(mGame, name);
        ASSERT_TRUE(mGame.Run("Player.FlyCam 0"));
    }

    /// Takes a picture, from the front, of the enemy who is farthest ahead of his kind.
    void LookAt(const char *kind, f32 distance, const char *name)
    {
        const Actor *first = nullptr;
        for (const Actor *actor : GetActors())
        {
            if (actor->mPlayer == kNoEntity && actor->GetHealth() > 0 && GetEnemyName(*actor) == kind &&
                (!first || Length3(actor->GetPosition() - kFortWell) < Length3(first->GetPosition() - kFortWell)))
            {
                first = actor;
            }
        }
        ASSERT_TRUE(first) << kind;
        const Vector3 place = first->GetPosition(), ahead = Normalised(kFortWell - place);
        std::printf("%s at %.0f %.0f\n", kind, double(place.x), double(place.z));
        LookFrom(place + ahead * distance + kWorldUp * 1.7f, place + kWorldUp * 1.1f, name);
    }

    static void SetRate(f32 rate)
    {
        SendEntityMessage(
            GetHold(), CreateEntityMessage(MessageId::SetObjectiveRate, FloatPayload{rate}), HoldLampObjective);
    }
};
}

TEST(Beats, DISABLED_Column)
{
    Beats beats;
    GameDriver &game = beats.mGame;
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    FindActor(FindLocalCharacter())->SetActorOptionByte(true);
    EmptyTheFort(game);
    for (const u32 objective : {GetInObjective, ClearYardObjective, FindOilObjective, CarryOilObjective})
    {
        beats.Complete(objective);
    }
    beats.Put(At(14.6f, 14.2f, 17), At(5, -60, -2));
    beats.SetRate(20);
    EXPECT_TRUE(game.WaitUntil([] { return Beats::GetHold().GetTimeLeft() < 9; }));
    beats.SetRate(1);
    for (const char *name : {"column_1", "column_2", "column_3"})
    {
        game.Wait(4.5f);
        Look(game, name);
    }
    EXPECT_EQ(Beats::GetHold().mContent.mState, ObjectiveState::Completed);
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(Beats, DISABLED_Looks)
{
    Beats beats;
    GameDriver &game = beats.mGame;
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    FindActor(FindLocalCharacter())->SetActorOptionByte(true);
    game.Wait(2);
    Look(game, "beat_01_start");
    beats.Put(At(0, -36, 0), At(0, -18, 1));
    Look(game, "beat_02_bridge");
    beats.Put(At(0, -11.5f, 0), kFortWell);
    Look(game, "beat_03_yard");
    EmptyTheFort(game);
    beats.Complete(GetInObjective);
    beats.Complete(ClearYardObjective);
    beats.Put(At(-6, 13.3f, -3.2f), At(-11, 11, -2));
    beats.Complete(FindOilObjective);
    game.Wait(7);
    Look(game, "beat_04_cellar");
    EmptyTheFort(game);
    beats.Put(At(14.8f, 15.8f, 17), At(12.9f, 17.7f, 18));
    beats.Complete(CarryOilObjective);
    game.Wait(1.5f);
    Look(game, "beat_05_lamp");
    beats.GoTo(32);
    game.Wait(3);
    beats.Put(At(0, -12, 0), At(0, -30, 1));
    Look(game, "beat_06_road");
    beats.LookAt("Drudge", 7, "beat_06_drudges");
    beats.Put(At(14.6f, 14.2f, 17), At(0, -60, 0));
    Look(game, "beat_07_tower");
    EmptyTheFort(game);
    beats.GoTo(122);
    game.Wait(8);
    beats.Put(At(-4, 9, 0), At(-11.5f, 9, 0));
    game.Wait(2);
    Look(game, "beat_08_tunnel");
    EmptyTheFort(game);
    beats.GoTo(170);
    game.Wait(4);
    beats.Put(At(10, 18.6f, 5), At(-4, 18.5f, 6));
    Look(game, "beat_09_wall");
    EmptyTheFort(game);
    beats.GoTo(200);
    game.Wait(48);
    beats.Put(At(0, -12.5f, 0), At(0, -30, 1));
    Look(game, "beat_10_captain");
    beats.LookAt("Captain", 6, "beat_10_captain_near");
    beats.LookFrom(At(0, -15.4f, 6.6f), FindContainer(kCartId)->GetPlace(), "beat_10_cart");
    beats.Put(At(14.6f, 14.2f, 17), At(-2, -80, -2));
    beats.GoTo(359.5f);
    game.Wait(7);
    Look(game, "beat_11_column");
    game.Wait(3);
    Look(game, "beat_12_column");
    game.Wait(6);
    Look(game, "beat_13_end");
    EXPECT_EQ(game.TakeOutput(), "");
}

/// All places of the fort as a player sees them, or with PLACE=cellar only those with that name.
TEST(Beats, DISABLED_Tour)
{
    constexpr struct
    {
        const char *mName;
        Vector3 mEye, mTarget;
    } kPlaces[] = {
        {"start", At(11.9f, -40.2f, 1.7f), At(3, -14, 4)},
        {"start_back", At(10.5f, -38.5f, 1.7f), At(13.5f, -42.5f, 0.3f)},
        {"road", At(4, -56, 1.5f), At(0, -38, 1)},
        {"bridge_south", At(0, -41, 1.7f), At(0, -20, 1.5f)},
        {"bridge_north", At(0, -20.5f, 1.7f), At(0, -42, 0)},
        {"forecourt", At(0, -23.5f, 1.7f), At(0.6f, -15, 2.6f)},
        {"arch", At(0.4f, -17, 1.7f), At(-0.4f, -8, 1.2f)},
        {"yard_south", At(0, -12.5f, 1.7f), At(0, 6, 2)},
        {"yard_north", At(-2, 5, 1.7f), At(0, -14, 2.5f)},
        {"yard_west", At(-12.5f, -1, 1.7f), At(10, 0, 1.5f)},
        {"yard_east", At(12.5f, 0, 1.7f), At(-12, -2, 1.5f)},
        {"yard_north_east", At(5, 4.5f, 1.7f), At(15, 12, 2)},
        {"ruin", At(-7, -4, 1.7f), At(-9.5f, -6.8f, 0.4f)},
        {"ruin_near", At(8, 5.5f, 1.5f), At(10.3f, 3.4f, 0.4f)},
        {"shed", At(9.5f, -7, 1.7f), At(12, -13, 1)},
        {"stone_stairs", At(-12, 5, 1.7f), At(-15, 0, 0.6f)},
        {"stone_stairs_foot", At(-13.8f, 3.8f, 1.5f), At(-14.8f, 1.8f, 0)},
        {"timber_stairs", At(11.5f, -4, 1.7f), At(15, 2, 1.5f)},
        {"hoist", At(11, 9, 1.7f), At(15, 10.5f, 1.5f)},
        {"back_door", At(5, 16.9f, 1.7f), At(-8, 16.7f, 1.2f)},
        {"hall", At(-0.4f, 7.4f, 1.7f), At(-9, 13, 1.8f)},
        {"hall_west", At(-9, 7.5f, 1.7f), At(1, 13, 1.4f)},
        {"hall_up", At(-5, 8, 1.7f), At(-5, 15, 6)},
        {"gallery", At(-11, 14.2f, 5.1f), At(-2, 8.5f, 2.4f)},
        {"gallery_along", At(1.4f, 14.3f, 5.1f), At(-11, 14, 4.4f)},
        {"cellar_stairs", At(-11.5f, 7.6f, 1.7f), At(-11.5f, 13, -2)},
        {"cellar", At(-10.3f, 13.6f, -1.6f), At(-2, 11, -2)},
        {"cellar_east", At(-3, 14, -1.6f), At(-0.5f, 8, -2)},
        {"tunnel", At(-2.5f, 10.2f, -1.6f), At(7, 10, -2.2f)},
        {"tunnel_end", At(7.3f, 12, -1.6f), At(2, 10, -2.2f)},
        {"gun_room", At(2, -13.9f, 6.7f), At(-1, -16, 5.6f)},
        {"gun_room_west", At(-4.5f, -14.5f, 6.7f), At(1, -15, 5.6f)},
        {"wall_walk_south", At(14, -14.6f, 6.7f), At(0, -14.8f, 6)},
        {"wall_walk_west", At(-16.5f, -10, 6.7f), At(-16.5f, 10, 5.5f)},
        {"wall_walk_east", At(16.6f, -8, 6.7f), At(16.5f, 12, 6)},
        {"breach_west", At(-0.5f, 18.3f, 6.7f), At(-5.5f, 20, 5)},
        {"breach_east", At(2, 18.3f, 6.7f), At(7.5f, 20.3f, 5)},
        {"slope_down", At(-4.5f, 18.8f, 6.7f), At(-4.5f, 28, -1)},
        {"slopes_outside", At(6, 36, 0.5f), At(1, 20, 3)},
        {"slope_outside", At(-12, 29, -0.3f), At(-3, 21, 2.5f)},
        {"tower_door", At(13.5f, 10.8f, 6.7f), At(16.5f, 13.5f, 6)},
        {"tower_room", At(12.6f, 14.6f, 6.7f), At(17, 19, 7)},
        {"tower_stairs", At(17.3f, 14.7f, 10.7f), At(12.7f, 17, 11)},
        {"tower_top", At(17.8f, 14, 18.7f), At(13, 18, 17.4f)},
        {"tower_road", At(14.2f, 14.2f, 18.7f), At(0, -60, -2)},
        {"tower_yard", At(11.8f, 14.2f, 18.7f), At(0, -4, 0)},
        {"tower_bridge", At(13.5f, 13.6f, 18.7f), At(0, -30, 0)},
        {"tower_north", At(13, 20, 18.7f), At(0, 30, 0)},
    };
    Beats beats;
    ASSERT_TRUE(beats.mGame.StartLevel(Names::kFortLevel));
    FindActor(FindLocalCharacter())->SetActorOptionByte(true);
    EmptyTheFort(beats.mGame);
    ASSERT_TRUE(beats.mGame.Run("Render.Enable.GUI 0"));
    beats.mGame.Wait(2);
    const char *wanted = std::getenv("PLACE");
    for (const auto &place : kPlaces)
    {
        if (!wanted || std::strstr(place.mName, wanted))
        {
            LookFrom(beats.mGame, place.mEye, place.mTarget, std::string("tour_") + place.mName);
        }
    }
}

/// All kinds side by side, and each of them as players meet them: at arm's length, across the yard, from the wall on
/// the road.
TEST(Beats, DISABLED_Company)
{
    constexpr const char *kKinds[] = {"Drudge", "Climber", "Fuse", "Rifleman", "Marksman", "Captain"};
    constexpr f32 kAimFov = 40 * kDegree, kScopeFov = 14 * kDegree;
    Beats beats;
    GameDriver &game = beats.mGame;
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    FindActor(FindLocalCharacter())->SetActorOptionByte(true);
    const auto add = [&](const char *kind, const Vector3 &place)
    { AddEnemy(kind, place).FindClient()->mFlags.mIsAiDriven = false; };

    EmptyTheFort(game);
    beats.Put(At(-1, -11.5f, 0), At(0, -6, 1)); // they look at him
    ASSERT_TRUE(game.Run("Render.Enable.GUI 0"));
    for (u32 i = 0; i < std::size(kKinds); ++i)
    {
        add(kKinds[i], At(-3.5f + 1.4f * f32(i), -6, 0));
    }
    game.Wait(0.6f);
    beats.LookFrom(At(0, -12, 1.7f), At(0, -6, 1), "company");
    for (u32 i = 0; i < std::size(kKinds); ++i)
    {
        const f32 x = -3.5f + 1.4f * f32(i);
        beats.LookFrom(At(x * 0.9f, -8.1f, 1.6f), At(x, -6, 1.1f), ("company_near_" + std::string(kKinds[i])).c_str());
    }
    beats.LookFrom(At(0, -0.5f, 1.7f), At(0, -6, 1), "company_behind");

    EmptyTheFort(game);
    for (u32 i = 0; i < 8; ++i)
    {
        add("Drudge", At(-3.5f + f32(i), -6, 0));
    }
    game.Wait(0.6f);
    beats.LookFrom(At(0, -11, 1.7f), At(0, -6, 1), "company_drudges");
    add("Fuse", At(-2, -7.5f, 0));
    add("Rifleman", At(2, -8, 0));
    game.Wait(0.6f);
    for (Actor *actor : GetActors())
    {
        if (actor->mPlayer == kNoEntity)
        {
            actor->Kill();
        }
    }
    game.Wait(3, 1 / 30.0f);
    beats.LookFrom(At(0, -12, 3), At(0, -6.5f, 0), "company_fallen");

    EmptyTheFort(game);
    beats.Put(At(9, -14.6f, 5), At(0, -74, 0));
    for (u32 i = 0; i < std::size(kKinds); ++i)
    {
        add(kKinds[i], At(-2 + 1.2f * f32(i), -74, 0.5f));
    }
    game.Wait(1);
    const Vector3 wall = At(10, -17, 6.7f), road = At(1, -74, 1);
    beats.LookFrom(wall, road, "company_far");
    beats.LookFrom(wall, road, "company_far_aimed", kAimFov);
    beats.LookFrom(wall, road, "company_far_scoped", kScopeFov);
}

/// The README's picture.
TEST(Beats, DISABLED_Attack)
{
    Beats beats;
    GameDriver &game = beats.mGame;
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    FindActor(FindLocalCharacter())->SetActorOptionByte(true);
    EmptyTheFort(game);
    beats.Put(At(-1, -11.5f, 0), At(0, -6, 1));
    ASSERT_TRUE(game.Run("Render.Enable.GUI 0"));
    const std::pair<const char *, Vector3> attackers[] = {{"Captain", At(1.4f, -6.4f, 0)},
                                                          {"Fuse", At(-0.3f, -4.6f, 0)},
                                                          {"Rifleman", At(4.9f, -6, 0)},
                                                          {"Climber", At(0.4f, -8, 0)},
                                                          {"Drudge", At(-1.7f, -5.8f, 0)},
                                                          {"Drudge", At(2.9f, -7, 0)},
                                                          {"Drudge", At(3.7f, -4.6f, 0)}};
    for (const auto &[kind, place] : attackers)
    {
        AddEnemy(kind, place);
    }
    FeedMouseButton(1, true);
    game.Wait(0.8f);
    FeedMouseButton(0, true);
    game.Frame();
    FeedMouseButton(0, false);
    beats.LookFrom(At(0.1f, -12.9f, 1.9f), At(0.6f, -5, 1.3f), "attack");
    FeedMouseButton(1, false);
}

/// Each kind from close up: as it stands, comes, attacks, is hit and dies.
TEST(Beats, DISABLED_CloseUp)
{
    Beats beats;
    GameDriver &game = beats.mGame;
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    FindActor(FindLocalCharacter())->SetActorOptionByte(true);
    ASSERT_TRUE(game.Run("Render.Enable.GUI 0"));
    EmptyTheFort(game);
    for (const char *kind : {"Drudge", "Climber", "Fuse", "Rifleman", "Marksman", "Captain"})
    {
        beats.Put(At(-2, -11.5f, 0), At(-2, -4, 1));
        const EntityId id = AddEnemy(kind, At(-2, -3, 0)).GetId();
        u32 number = 0;
        const auto show = [&](f32 time)
        {
            game.Wait(time, 1 / 60.0f);
            const ActorClient *enemy = FindActorClient(id);
            if (!enemy)
            {
                return;
            }
            const Vector3 place = {enemy->GetPosition().x, 0, enemy->GetPosition().z};
            const Vector3 ahead = Normalised(FindLocalPlayerActor()->GetPosition() - place);
            const Vector3 side = {ahead.z, 0, -ahead.x};
            const f32 turn = number % 2 ? -0.8f : 1;
            beats.LookFrom(place + (ahead * turn + side) * 1.7f + kWorldUp * 1.55f,
                           place + kWorldUp * 0.95f,
                           (std::string("close_") + kind + "_" + std::to_string(++number)).c_str());
        };
        show(0.4f);
        show(0.1f);
        GetCharacterBrain(*FindActor(id))->AcquireNearestTarget(true);
        for (const f32 time : {0.25f, 0.25f, 0.6f, 0.7f, 0.3f, 0.3f, 0.3f, 0.3f})
        {
            show(time);
        }
        EmptyTheFort(game);
    }
}

/// The player as he always sees himself.
TEST(Beats, DISABLED_Player)
{
    Beats beats;
    GameDriver &game = beats.mGame;
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    EmptyTheFort(game);
    beats.Put(At(-1, -11.5f, 0), At(0, -6, 1));
    const auto show = [&](const char *name)
    {
        game.Wait(0.8f);
        Look(game, std::string("player_") + name);
    };
    show("stands");
    FeedMouseButton(1, true);
    show("aims");
    game.PressKey('C');
    show("aims_low");
    FeedMouseButton(1, false);
    show("crouches");
    game.PressKey('C');
    FeedKey('W', true);
    show("runs");
    FeedKey('W', false);
}

/// Pictures of a shot, in the evening's light and in the cellar.
TEST(Beats, DISABLED_Flashes)
{
    Beats beats;
    GameDriver &game = beats.mGame;
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    FindActor(FindLocalCharacter())->SetActorOptionByte(true);
    EmptyTheFort(game);
    for (const bool isDark : {false, true})
    {
        const std::string place = isDark ? "dark_" : "";
        const Vector3 mine = isDark ? At(-6, 13.3f, -3.2f) : At(-1, -11, 0);
        const Vector3 his = isDark ? At(-10, 13, -3.2f) : At(0, -6, 0);
        beats.Put(mine, his + kWorldUp);
        for (const char *kind : {"Rifleman", "Captain"})
        {
            Actor &enemy = AddEnemy(kind, his);
            game.Wait(0.6f);
            ActorClient &client = *enemy.FindClient();
            client.mFlags.mIsAiDriven = false;
            client.SetLookDirection(Normalised(mine - his));
            enemy.mFlags.mAimsThroughSight = true;
            game.Wait(0.7f);
            for (u32 shot = 0; shot < 4; ++shot)
            {
                static_cast<Firearm *>(client.GetCurrentWeapon())->RequestWeaponAction(u8(FireMode::Single), 0);
                game.Wait(shot < 3 ? 0.14f : 0, GameDriver::kFrameTime);
            }
            const Vector3 side = Cross3(kWorldUp, Normalised(mine - his));
            beats.LookFrom(his + Normalised(mine - his) * 1.6f + side * 1.7f + kWorldUp * 1.6f,
                           his + Normalised(mine - his) * 0.5f + kWorldUp * 1.3f,
                           ("flash_" + place + kind).c_str());
            EmptyTheFort(game);
        }
        ActorClient &me = *FindLocalPlayerActor();
        for (const char *weapon : {"rifle", "pistol", "submachine_gun", "shotgun"})
        {
            ChangeInventoryItem(FindActor(me.GetId())->mItems, kWeaponGroup, HashName(weapon), 0);
            UseInventoryItem(*me.mItems.FindInventoryCategory(kWeaponGroup), HashName(weapon));
            game.Wait(1.5f);
            FeedMouseButton(1, true);
            game.Wait(0.8f);
            FeedMouseButton(0, true);
            game.Wait(GameDriver::kFrameTime, GameDriver::kFrameTime);
            Look(game, ("flash_" + place + weapon).c_str());
            FeedMouseButton(0, false);
            FeedMouseButton(1, false);
            game.Wait(0.5f);
        }
    }
}

/// Does nothing, and prints what is done to the player.
static void StandStill(Beats &beats, f32 seconds)
{
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    std::map<EntityId, u32> rounds;
    f32 health = 100;
    for (f32 time = 0; time < seconds && health > 0; time += 0.1f)
    {
        beats.mGame.Wait(0.1f, 0.05f);
        const Actor &me = *FindActor(FindLocalCharacter());
        for (const Actor *actor : GetActors())
        {
            const Item *weapon = actor->GetCurrentWeapon();
            const f32 distance = Length3(actor->GetPosition() - me.GetPosition());
            const u32 count = weapon ? weapon->GetUnits() : 0;
            if (actor->mPlayer == kNoEntity && count < std::exchange(rounds[actor->GetId()], count))
            {
                std::printf("%5.1f s %s fires, %.0f m away at %.0f %.0f\n",
                            double(time),
                            GetEnemyName(*actor).c_str(),
                            double(distance),
                            double(actor->GetPosition().x),
                            double(actor->GetPosition().z));
            }
        }
        if (me.GetHealth() < health - 1)
        {
            std::printf("%5.1f s HURT %.0f -> %.0f, near:", double(time), double(health), double(me.GetHealth()));
            for (const Actor *actor : GetActors())
            {
                const f32 distance = Length3(actor->GetPosition() - me.GetPosition());
                if (actor->mPlayer == kNoEntity && actor->GetHealth() > 0 && distance < 25)
                {
                    std::printf(" %s %.0f m", GetEnemyName(*actor).c_str(), double(distance));
                }
            }
            std::printf("\n");
        }
        health = me.GetHealth();
    }
    std::printf("health %.0f at the end\n", double(health));
}

TEST(Still, DISABLED_AtFirst)
{
    Beats beats;
    ASSERT_TRUE(beats.mGame.StartLevel(Names::kFortLevel));
    beats.Put(At(-9, -2, 0), kFortWell);
    StandStill(beats, 150);
}

TEST(Still, DISABLED_AfterTheYard)
{
    Beats beats;
    ASSERT_TRUE(beats.mGame.StartLevel(Names::kFortLevel));
    beats.mGame.Wait(0.1f);
    for (Actor *actor : GetActors())
    {
        if (actor->mPlayer == kNoEntity && GetEnemyName(*actor) == "Drudge")
        {
            DestroyEntityAndNotify(*actor);
        }
    }
    beats.Put(At(-9, -2, 0), kFortWell);
    StandStill(beats, 150);
}

TEST(Still, DISABLED_InTheAttack)
{
    Beats beats;
    ASSERT_TRUE(beats.mGame.StartLevel(Names::kFortLevel));
    EmptyTheFort(beats.mGame);
    for (const u32 objective : {GetInObjective, ClearYardObjective, FindOilObjective, CarryOilObjective})
    {
        beats.Complete(objective);
    }
    beats.Put(At(-9, -2, 0), kFortWell);
    StandStill(beats, 150);
}
}
