// Every kind of move is interrupted at any moment: by a pause, a restart, a checkpoint, death, the console, a blow, or
// the other character in it. Afterwards nobody is held, no gun is occupied, and the soldier obeys with his weapon in
// his hands.

#include "core/maths/random.h"
#include "data/fort/fort_plan.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/classes/places/start_point.h"
#include "flow/level_states.h"
#include "frontend/screens/pause_menu.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/damage_event.h"
#include "game/characters/player_info.h"
#include "game/characters/player_spawn.h"
#include "game/moves/framework/game_move.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/player/player_object.h"
#include "game/objects/turret.h"
#include "game/weapons/item.h"
#include "physics/physics_component.h"
#include "play/game_settings.h"
#include "resources/data_names.h"
#include "tests/program/fort_people.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
namespace
{
constexpr Vector3 kNorth = {0, 0, 1}, kSouth = {0, 0, -1}, kWest = {-1, 0, 0};

class Stage : public GameDriver
{
public:
    Stage(f32 frameRate, u32 seed)
        : GameDriver({.mWidth = 160, .mHeight = 90, .mDrawsWorld = false, .mSeed = seed}), mFrameTime(1 / frameRate),
          mRandom(seed)
    {
        EXPECT_TRUE(StartLevel(Names::kFortLevel));
        Play(1.3f);
    }

    static ActorClient &Get() { return *FindLocalPlayerActor(); }
    u32 Choose(u32 count) { return u32(RandomIntInRange(mRandom, 0, i32(count) - 1)); }
    void Play(f32 seconds) { Wait(seconds, mFrameTime); }

    void Put(const Vector3 &place, const Vector3 &direction)
    {
        gLogicHooks.mPlaceObject(Get().GetId(), place, MatrixFromDirection(direction));
        Get().GetCharacterCamera()->SetCameraLookDirection(direction);
        Play(0.4f);
    }

    void Tap(u32 key)
    {
        FeedKey(key, true);
        Frame(mFrameTime);
        FeedKey(key, false);
        Frame(mFrameTime);
    }

    void Hold(u32 key)
    {
        key == kMouseButton1 || key == kMouseButton2 ? FeedMouseButton(key == kMouseButton2, true) : FeedKey(key, true);
        mHeld.push_back(key);
    }

    void LetGo()
    {
        for (const u32 key : mHeld)
        {
            key == kMouseButton1 || key == kMouseButton2 ? FeedMouseButton(key == kMouseButton2, false)
                                                         : FeedKey(key, false);
        }
        mHeld.clear();
        Frame(mFrameTime);
    }

    bool IsOffered(MoveKind action)
    {
        return WaitUntil([&] { return Get().GetLocomotion()->mUseCandidate == action; }, mFrameTime);
    }

    /// Adds a body on the ground.
    void AddBody(const Vector3 &place)
    {
        mOther = AddEnemy("Rifleman", place).GetId();
        Play(0.2f);
        KillCharacter(mOther);
        Play(2);
    }

    const f32 mFrameTime;
    EntityId mOther = kNoEntity;

private:
    RandomState mRandom;
    std::vector<u32> mHeld;
};

void LieBehindCorpse(Stage &stage)
{
    stage.Put({0, 0, -9}, kNorth);
    stage.AddBody({0, 0, -8});
    stage.Put(FindActorClient(stage.mOther)->GetPosition() - kNorth * 1.1f, kNorth);
    EXPECT_TRUE(stage.IsOffered(MoveKind::SearchCorpse));
}

void SearchIt(Stage &stage)
{
    LieBehindCorpse(stage);
    stage.Tap('E');
    stage.Play(2.5f);
    EXPECT_TRUE(stage.IsOffered(MoveKind::GrabBody));
}

void CarryIt(Stage &stage)
{
    SearchIt(stage);
    stage.Tap('E');
    stage.Play(3);
    EXPECT_TRUE(Stage::Get().mCarriesBody);
}

void HideBehindRuin(Stage &stage)
{
    stage.Put({-5.5f, 0, -1.6f}, kNorth);
    stage.Tap('Q');
    stage.Play(1);
    EXPECT_TRUE(Stage::Get().HasStance(true));
}

void PressScope(Stage &stage)
{
    FeedMouseButton(2, true);
    stage.Frame();
    FeedMouseButton(2, false);
}

void StandAtGun(Stage &stage)
{
    stage.Put(kFortGunner + Vector3{0, 0, 0.8f}, kSouth);
    EXPECT_TRUE(stage.IsOffered(MoveKind::Mount));
}

struct Act
{
    const char *mName;
    void (*mBegin)(Stage &stage); // up to the move, which begins with the last key
    f32 mLength;                  // seconds in which it is broken off
};

constexpr Act kActs[] = {
    {"vault",
     [](Stage &stage)
     {
         stage.Put({8.2f, 0, 2.2f}, kNorth);
         stage.Tap(kKeySpace);
     },
     1.5f},
    {"crate",
     [](Stage &stage)
     {
         stage.Put({0.8f, 0, 4.2f}, kNorth);
         stage.Tap(kKeySpace);
     },
     1.6f},
    {"climb",
     [](Stage &stage)
     {
         stage.Put({-0.7f, 2.1f, 8.3f}, kWest);
         stage.Tap(kKeySpace);
     },
     2.2f},
    {"fall",
     [](Stage &stage) {
         stage.Put({0, -3, -9}, kNorth);
     },
     1},
    {"crouch", [](Stage &stage) { stage.Tap('C'); }, 0.5f},
    {"lie down", [](Stage &stage) { stage.Tap('X'); }, 1.2f},
    {"dive",
     [](Stage &stage)
     {
         stage.Hold('W');
         stage.Play(0.8f);
         stage.Tap('X');
     },
     1.2f},
    {"get up",
     [](Stage &stage)
     {
         stage.Tap('X');
         stage.Play(1.5f);
         stage.Tap('X');
     },
     1.2f},
    {"cover",
     [](Stage &stage)
     {
         stage.Put({-5.5f, 0, -1.6f}, kNorth);
         stage.Tap('Q');
     },
     1.2f},
    {"along the wall",
     [](Stage &stage)
     {
         HideBehindRuin(stage);
         stage.Hold('D');
     },
     3},
    {"corner",
     [](Stage &stage)
     {
         stage.Put({-7.5f, 0, -5.4f}, kSouth);
         stage.Tap('Q');
         stage.Play(0.9f);
         stage.Hold('D');
     },
     2.5f},
    {"out of cover",
     [](Stage &stage)
     {
         HideBehindRuin(stage);
         stage.Hold(kMouseButton2);
     },
     2},
    {"back to cover",
     [](Stage &stage)
     {
         HideBehindRuin(stage);
         stage.Hold(kMouseButton2);
         stage.Play(1.2f);
         stage.LetGo();
     },
     1.2f},
    {"leave cover",
     [](Stage &stage)
     {
         HideBehindRuin(stage);
         stage.Tap('Q');
     },
     1},
    {"stealth kill",
     [](Stage &stage)
     {
         stage.Put({4, 0, -7}, kSouth);
         Actor &guard = AddEnemy("Rifleman", {4, 0, -8});
         guard.SetAiPaused(true); // he notices nothing
         stage.mOther = guard.GetId();
         stage.Frame(stage.mFrameTime);
         gLogicHooks.mPlaceObject(stage.mOther, {4, 0, -8}, MatrixFromDirection(kSouth));
         EXPECT_TRUE(stage.IsOffered(MoveKind::StealthKill));
         stage.Tap('E');
     },
     2.2f},
    {"search",
     [](Stage &stage)
     {
         LieBehindCorpse(stage);
         stage.Tap('E');
     },
     1.8f},
    {"grab",
     [](Stage &stage)
     {
         SearchIt(stage);
         stage.Tap('E');
     },
     2.6f},
    {"carry",
     [](Stage &stage)
     {
         CarryIt(stage);
         stage.Hold('S');
     },
     1.5f},
    {"drop",
     [](Stage &stage)
     {
         CarryIt(stage);
         stage.Tap('E');
     },
     1.6f},
    {"mount",
     [](Stage &stage)
     {
         StandAtGun(stage);
         stage.Tap('E');
     },
     2},
    {"gun",
     [](Stage &stage)
     {
         StandAtGun(stage);
         stage.Tap('E');
         stage.Play(2.2f);
         EXPECT_NE(Stage::Get().mTurret, kNoEntity);
         PressScope(stage); // which it doesn't have
         stage.Hold(kMouseButton1);
     },
     1},
    {"dismount",
     [](Stage &stage)
     {
         StandAtGun(stage);
         stage.Tap('E');
         stage.Play(2.2f);
         stage.Tap('E');
     },
     1.6f},
    {"hoist",
     [](Stage &stage)
     {
         stage.Put(kFortHoist + kWorldUp * 0.05f, kNorth);
         stage.Tap('E');
     },
     4},
    {"binoculars", [](Stage &stage) { stage.Tap('B'); }, 2.5f},
    {"scope", PressScope, 1},
    {"reload",
     [](Stage &stage)
     {
         stage.Hold(kMouseButton1);
         stage.Play(0.2f);
         stage.LetGo();
         stage.Play(1.2f);
         stage.Tap('R');
     },
     2.5f},
    {"grenade",
     [](Stage &stage)
     {
         stage.Tap('4');
         stage.Play(0.3f);
         stage.Hold('G');
     },
     1.5f},
};

struct Break
{
    const char *mName;
    void (*mBreak)(Stage &stage);
};

void PressEscape(Stage &stage)
{
    stage.Tap(kKeyEscape);
    stage.Play(0.7f);
}

constexpr Break kBreaks[] = {
    {"pause",
     [](Stage &stage)
     {
         PressEscape(stage);
         EXPECT_TRUE(IsPauseMenuShown());
         PressEscape(stage);
         EXPECT_FALSE(IsPauseMenuShown());
     }},
    {"pause without hands",
     [](Stage &stage)
     {
         PressEscape(stage);
         stage.LetGo();
         PressEscape(stage);
     }},
    {"restart", [](Stage &stage) { EXPECT_TRUE(stage.Run("Core.Restart") && stage.Frame() && stage.ReachPlay()); }},
    {"checkpoint",
     [](Stage &stage)
     {
         EXPECT_TRUE(stage.Run("Dravik2.Checkpoint.Save"));
         stage.Play(0.5f);
         EXPECT_TRUE(stage.Run("Dravik2.Checkpoint.Load") && stage.Frame() && stage.ReachPlay());
     }},
    {"death",
     [](Stage &stage)
     {
         KillCharacter(Stage::Get().GetId());
         stage.Play(1);
         EXPECT_TRUE(stage.Run("Player.RequestRespawn"));
         stage.Play(2);
     }},
    {"he goes down and is helped up",
     [](Stage &stage)
     {
         constexpr EntityId kFriend = 1001;
         gGameSettings.mIsCampaign = false; // two play together
         StartPoint start(kNoEntity);
         start.mBlueprintName = HashName("Soldier");
         start.mPosition = {2, 0, -9};
         ASSERT_TRUE(CreatePlayerCharacter(kFriend, start, start.mPosition));
         const EntityId soldier = Stage::Get().GetId();
         SendDamageEvent(MakeDamageEvent(HashName("Base"), soldier, 500));
         stage.Play(2);
         EXPECT_TRUE(Stage::Get().IsDowned());
         FindActor(soldier)->StartRevive(FindPlayerCharacter(kFriend), 0);
         stage.Play(6);
         EXPECT_FALSE(Stage::Get().IsDowned());
         DestroyEntityAndNotify(*FindActor(FindPlayerCharacter(kFriend)));
         DestroyEntityAndNotify(*GetPlayerInfos().FindClassInstance(kFriend));
         gGameSettings.mIsCampaign = true;
     }},
    {"console",
     [](Stage &stage)
     {
         stage.Tap(kKeyBackQuote);
         stage.Play(0.4f);
         stage.Tap(kKeyBackQuote);
     }},
    {"blow",
     [](Stage &stage)
     {
         SendDamageEvent(MakeDamageEvent(HashName("Base"), Stage::Get().GetId(), 15));
         stage.Play(0.1f);
     }},
    {"the other one goes",
     [](Stage &stage)
     {
         if (BaseEntity *other = FindEntity(stage.mOther))
         {
             DestroyEntityAndNotify(*other);
         }
     }},
    {"the other one dies", [](Stage &stage) { KillCharacter(stage.mOther); }},
    {"the gun goes",
     [](Stage &stage)
     {
         if (Stage::Get().mTurret != kNoEntity)
         {
             DestroyEntityAndNotify(*FindEntity(Stage::Get().mTurret));
             stage.Play(1);
             EXPECT_EQ(Stage::Get().mTurret, kNoEntity);
             EXPECT_TRUE(stage.Run("Core.Restart") && stage.Frame() && stage.ReachPlay()); // for who comes next
         }
     }},
    {"the front end",
     [](Stage &stage)
     {
         ReturnToFrontEnd();
         EXPECT_TRUE(stage.Frame() && stage.StartLevel(Names::kFortLevel));
         stage.Play(1.3f);
     }},
    {"he is put elsewhere",
     [](Stage &stage)
     {
         constexpr Vector3 kElsewhere = {0, 0, -9};
         stage.Put(kElsewhere, kSouth);
         EXPECT_LT(Length3(Stage::Get().GetPosition() - kElsewhere), 3) << "he is taken back";
     }},
    {"he lets go", [](Stage &stage) { stage.LetGo(); }},
};

void ExpectEverybodyIsFree(Stage &stage)
{
    // He lets go of what he holds on purpose.
    if (Stage::Get().mCarriesBody)
    {
        stage.Put({0, 0, -9}, kNorth);
        EXPECT_TRUE(stage.IsOffered(MoveKind::DropBody));
        stage.Tap('E');
        stage.Play(2.5f);
    }
    if (Stage::Get().mTurret != kNoEntity)
    {
        EXPECT_TRUE(stage.IsOffered(MoveKind::Dismount));
        stage.Tap('E');
        stage.Play(2.5f);
    }
    for (const ActorClient *character : GetActorClients())
    {
        EXPECT_EQ(character->mCarrier, kNoEntity);
        EXPECT_EQ(character->mPartner, kNoEntity);
        EXPECT_EQ(character->mTurret, kNoEntity);
        EXPECT_FALSE(character->mCarriesBody);
        EXPECT_TRUE(!character->IsAlive() || character->mStealthKillPartner == kNoEntity);
    }
    EXPECT_EQ(Stage::Get().GetPhysicsComponent()->GetKind(), BodyKind::FrameMoved);
    for (const TurretClient *turret : GetTurretClients())
    {
        EXPECT_EQ(turret->GetOperator(), kNoEntity);
    }
}

void ExpectHeObeys(Stage &stage)
{
    ActorClient &soldier = Stage::Get();
    const PlayerController &controller = *soldier.GetPlayerController();
    if (controller.mViewMode != ViewMode::Normal) // with a key that is pressed and not held
    {
        stage.Tap(controller.mAreBinocularsToggled ? u32('B') : u32('1'));
        if (controller.mIsScopeToggled)
        {
            FeedMouseButton(2, true);
            stage.Frame();
            FeedMouseButton(2, false);
        }
        stage.Play(2.5f);
    }
    EXPECT_EQ(controller.mViewMode, ViewMode::Normal);
    EXPECT_TRUE(soldier.IsAlive());
    EXPECT_FALSE(soldier.IsInMove()) << i32(soldier.GetCurrentMoveKind());
    EXPECT_FALSE(soldier.IsRagdoll());
    EXPECT_FALSE(soldier.mFlags.mIsHeldByBulletCam);
    stage.Put({0, 0, -9}, kNorth);
    EXPECT_FALSE(soldier.HasStance(true));
    if (!soldier.IsStanding())
    {
        stage.Tap(soldier.IsCrouched() ? 'C' : 'X');
        stage.Play(2);
    }
    EXPECT_TRUE(soldier.IsStanding()) << i32(soldier.GetPosture());
    const Vector3 before = soldier.GetPosition();
    FeedKey('W', true);
    stage.Play(1);
    FeedKey('W', false);
    stage.Play(0.3f);
    EXPECT_GT(Length3(soldier.GetPosition() - before), 3.2f);
    EXPECT_LT(Length3(soldier.GetCharacterCamera()->mPosition - soldier.GetPosition()), 4);
    const Item *weapon = soldier.GetCurrentWeapon();
    ASSERT_TRUE(weapon);
    EXPECT_TRUE(weapon->IsWeaponStateUsable(weapon->GetState(), true)) << "he can fire it";
    EXPECT_EQ(weapon->GetId(), HashName("rifle"));
}

void PlayOne(Stage &stage, const Act &act, const Break &broken, f32 time)
{
    SCOPED_TRACE(std::string(act.mName) + ", " + broken.mName + " after " + std::to_string(time) + " at " +
                 std::to_string(i32(std::lround(1 / stage.mFrameTime))));
    EmptyTheFort(stage);
    stage.mOther = kNoEntity;
    stage.Put({0, 0, -9}, kNorth);
    act.mBegin(stage);
    stage.Play(time);
    broken.mBreak(stage);
    stage.LetGo();
    stage.Play(4);
    ExpectEverybodyIsFree(stage);
    EmptyTheFort(stage);
    ExpectHeObeys(stage);
}

class BrokenOff : public testing::TestWithParam<Act>
{
};
}

// For changes to moves. Each --gtest_random_seed=N interrupts them at other moments and frame rates.
TEST_P(BrokenOff, DISABLED_ByEverything)
{
    const u32 seed = static_cast<u32>(GTEST_FLAG_GET(random_seed));
    constexpr f32 kFrameRates[] = {30, 60, 144};
    Stage stage(kFrameRates[(seed + u32(GetParam().mName[0])) % 3], seed);
    for (const Break &broken : kBreaks)
    {
        PlayOne(stage, GetParam(), broken, GetParam().mLength * f32(stage.Choose(20)) / 20);
        ASSERT_FALSE(HasFatalFailure());
    }
    EXPECT_EQ(stage.TakeOutput(), "");
}

INSTANTIATE_TEST_SUITE_P(Moves, BrokenOff, testing::ValuesIn(kActs),
                         [](const auto &info)
                         {
                             std::string name = info.param.mName;
                             std::replace(name.begin(), name.end(), ' ', '_');
                             return name;
                         });

TEST(BrokenOffMoves, LeaveNobodyHeld)
{
    Stage stage(30, 3);
    for (u32 round = 0; round < 4; ++round)
    {
        const Act &act = kActs[stage.Choose(std::size(kActs))];
        PlayOne(stage, act, kBreaks[stage.Choose(std::size(kBreaks))], act.mLength / 2);
    }
    for (const char *holdsHim : {"vault", "gun"})
    {
        const auto hasName = [](const char *name)
        { return [name](const auto &row) { return row.mName == std::string(name); }; };
        const Act &act = *std::find_if(std::begin(kActs), std::end(kActs), hasName(holdsHim));
        const Break &move = *std::find_if(std::begin(kBreaks), std::end(kBreaks), hasName("he is put elsewhere"));
        PlayOne(stage, act, move, act.mLength / 2);
    }
    EXPECT_EQ(stage.TakeOutput(), "");
}
}
