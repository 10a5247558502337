// The player's actions are interrupted: by a pause, a restart, a checkpoint, his death. Afterwards he obeys as before.

#include "core/input/key_codes.h"
#include "core/maths/random.h"
#include "game/moves/player/player_object.h"
#include "game/weapons/item.h"
#include "resources/data_names.h"
#include "tests/program/soldier.h"

namespace Kovra
{
namespace
{
// Grenades are left out: he would drop one at his feet.
constexpr u32 kKeys[] = {'W',
                         'A',
                         'S',
                         'D',
                         'C',
                         'X',
                         'Q',
                         'E',
                         'F',
                         'R',
                         'B',
                         '1',
                         '2',
                         kKeySpace,
                         kKeyLeftShift,
                         kMouseButton1,
                         kMouseButton2,
                         kMouseButton3};

// Places where some of the fort's moves begin.
constexpr struct
{
    Vector3 mPlace, mDirection;
} kPlaces[] = {{{0, 0, -9}, {0, 0, 1}}, {{8.2f, 0, 2.2f}, {0, 0, 1}}, {{-5, 0, -12}, {0, 0, -1}}};

void Feed(u32 key, bool isDown)
{
    if (key == kMouseButton1 || key == kMouseButton2 || key == kMouseButton3)
    {
        FeedMouseButton(key == kMouseButton1 ? 0 : key == kMouseButton2 ? 1 : 2, isDown);
        return;
    }
    FeedKey(key, isDown);
}

void Interrupt(GameDriver &game, u32 how)
{
    switch (how)
    {
    case 0:
        game.PressKey(kKeyEscape);
        game.Wait(0.7f);
        game.PressKey(kKeyEscape);
        game.Wait(0.7f);
        break;
    case 1:
        EXPECT_TRUE(game.Run("Core.Restart") && game.Frame() && game.ReachPlay());
        break;
    case 2:
        EXPECT_TRUE(game.ReachCheckpoint());
        game.Run("Dravik2.Checkpoint.Load");
        EXPECT_TRUE(game.Frame() && game.ReachPlay());
        break;
    case 3:
        EXPECT_TRUE(game.Run("Player.Die"));
        game.Wait(1, 1.0f / 30);
        EXPECT_TRUE(game.Run("Player.RequestRespawn"));
        game.Wait(2, 1.0f / 30);
        break;
    default:
        game.PressKey(kKeyBackQuote);
        game.Wait(0.3f);
        game.PressKey(kKeyBackQuote);
        break;
    }
}

/// Removes enemies who would kill him meanwhile.
void SendOthersAway()
{
    std::vector<EntityId> others;
    for (const ActorClient *character : GetActorClients())
    {
        if (character != FindLocalPlayerActor())
        {
            others.push_back(character->GetId());
        }
    }
    for (const EntityId other : others)
    {
        if (BaseEntity *entity = FindEntity(other))
        {
            DestroyEntityAndNotify(*entity);
        }
    }
}

void Obeys(GameDriver &game, const std::string &what)
{
    SCOPED_TRACE(what);
    SendOthersAway();
    game.Wait(5, 1.0f / 30);
    ActorClient *soldier = FindLocalPlayerActor();
    ASSERT_TRUE(soldier);
    EXPECT_TRUE(soldier->IsAlive());
    const PlayerController &controller = *soldier->GetPlayerController();
    EXPECT_EQ(soldier->GetCurrentMoveKind(), MoveKind::Other);
    EXPECT_FALSE(soldier->mFlags.mIsHeldByBulletCam);
    EXPECT_EQ(soldier->mTurret, kNoEntity);
    EXPECT_EQ(soldier->mPartner, kNoEntity);
    EXPECT_FALSE(soldier->IsRagdoll());
    EXPECT_FALSE(controller.IsInputBlockTimerRunning());
    gLogicHooks.mPlaceObject(soldier->GetId(), {0, 0, -9}, MatrixFromDirection({0, 0, 1}));
    soldier->GetCharacterCamera()->SetCameraLookDirection({0, 0, 1});
    game.Wait(1, 1.0f / 30);
    const Vector3 before = soldier->GetPosition();
    game.HoldKey('W', 1.5f);
    EXPECT_GT(Length3(soldier->GetPosition() - before), 0.4f);
    const Item *weapon = soldier->GetCurrentWeapon();
    ASSERT_TRUE(weapon);
    EXPECT_EQ(weapon->GetState(), ItemState::Ready);
}

void PlayInterrupted(u32 seed, u32 rounds)
{
    GameDriver game({.mWidth = 160, .mHeight = 90, .mDrawsWorld = false, .mSeed = seed});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    RandomState random(seed);
    const auto choose = [&random](u32 count) { return u32(RandomIntInRange(random, 0, i32(count) - 1)); };
    for (u32 round = 0; round < rounds && !testing::Test::HasFailure(); ++round)
    {
        SendOthersAway();
        std::vector<u32> held;
        std::string what = "round " + std::to_string(round);
        game.Wait(1.2f, 1.0f / 30);
        const auto &place = kPlaces[choose(std::size(kPlaces))];
        gLogicHooks.mPlaceObject(FindLocalPlayerActor()->GetId(), place.mPlace, MatrixFromDirection(place.mDirection));
        FindLocalPlayerActor()->GetCharacterCamera()->SetCameraLookDirection(place.mDirection);
        for (u32 count = 2 + choose(4); count > 0; --count)
        {
            held.push_back(kKeys[choose(std::size(kKeys))]);
            what += " " + std::to_string(held.back());
            Feed(held.back(), true);
            game.Wait(0.05f * f32(1 + choose(8)), 1.0f / 30);
        }
        const u32 how = choose(5);
        what += ", then " + std::to_string(how);
        const bool isHeldThroughout = choose(2) == 0;
        if (!isHeldThroughout)
        {
            for (const u32 key : held)
            {
                Feed(key, false);
            }
        }
        Interrupt(game, how);
        for (const u32 key : held)
        {
            Feed(key, false);
        }
        Obeys(game, what);
    }
    game.TakeOutput();
}
}

TEST(Interrupted, DISABLED_HeObeysAsBefore)
{
    PlayInterrupted(1, 5);
}

TEST(Interrupted, DISABLED_HeObeysForLong)
{
    for (u32 seed = 2; seed < 6; ++seed)
    {
        PlayInterrupted(seed, 20);
    }
}
}
