// Weapons and everything that happens to their holders: hits, moves, pauses, checkpoints, death.

#include "core/maths/random.h"
#include "frontend/screens/pause_menu.h"
#include "game/characters/actor_client.h"
#include "game/characters/damage_event.h"
#include "game/characters/players.h"
#include "game/objects/projectile.h"
#include "game/objects/trap.h"
#include "game/weapons/firearm.h"
#include "tests/program/fort_people.h"
#include "tests/program/player.h"

namespace Kovra
{
namespace
{
constexpr f32 kFrame = 1.0f / 30;

class Hands : public Player
{
public:
    Hands() : Player(kQuick)
    {
        EXPECT_TRUE(StartLevel(Names::kFortLevel));
        EmptyTheFort(*this);
        Actor &soldier = *FindActor(FindLocalCharacter());
        soldier.Teleport({-2, 0, -9}, {});
        for (const i32 shells : {0, 12}) // the first time it comes with a full clip
        {
            ChangeInventoryItem(soldier.mItems, kWeaponGroup, HashName("shotgun"), shells);
        }
        Wait(1.5f, kFrame);
    }

    static ActorClient &Get() { return *FindLocalPlayerActor(); }
    static Firearm &GetGun() { return *static_cast<Firearm *>(Get().GetCurrentWeapon()); }

    [[nodiscard]] bool GoToCheckpoint()
    {
        return Run("Dravik2.Checkpoint.Load") && WaitUntil([] { return GetLevelState() == LevelState::Restore; }) &&
               ReachPlay();
    }

    /// Expects him to take the rifle, load it and fire.
    void ExpectToFire(const std::string &after)
    {
        PressKey('1');
        Wait(2.5f, kFrame);
        ASSERT_TRUE(Get().GetCurrentWeapon()) << after;
        EXPECT_EQ(GetGun().GetState(), ItemState::Ready) << after;
        PressKey('R');
        Wait(4, kFrame);
        const u32 rounds = GetGun().GetClipRounds();
        EXPECT_GT(rounds, 0u) << after;
        Click();
        Wait(0.1f, kFrame);
        EXPECT_EQ(GetGun().GetClipRounds(), rounds - 1) << after;
        Wait(1.5f, kFrame);
        EXPECT_EQ(GetGun().GetState(), ItemState::Ready) << after;
        const Item *thing = Get().GetSelectedItem();
        EXPECT_TRUE(!thing || !thing->TestItemStateForAction(thing->GetState(), false)) << after;
    }
};

template <class T>
u32 CountOf()
{
    u32 count = 0;
    for (const GamePhysicalObject *object : GetGamePhysicalObjects())
    {
        count += object->GetClassId() == T::kClass;
    }
    return count;
}
}

/// Presses random keys, pauses and is hit. After that he must be able to fire, each time.
static void PlayAbout(u64 seed, u32 rounds)
{
    Hands player;
    constexpr u32 kKeys[] = {'1', '2', '3', '4', '5', 'F', 'G', 'R', 'R', 'C', 'X', 'Q', 'B', 'V', kKeySpace, 'W', 'G'};
    RandomState random(seed);
    for (u32 round = 0; round < rounds; ++round)
    {
        std::string done;
        for (u32 step = 0; step < 16; ++step)
        {
            const i32 choice = RandomIntInRange(random, 0, i32(std::size(kKeys)) + 3);
            const f32 seconds = RandomFloatInRange(random, 0.03f, 0.8f);
            Actor *soldier = FindActor(FindLocalCharacter());
            ASSERT_TRUE(soldier) << done;
            soldier->PhysicalObject::SetHealth(100, 100);
            if (choice < i32(std::size(kKeys)))
            {
                done += kKeys[choice] == kKeySpace ? '_' : char(kKeys[choice]);
                FeedKey(kKeys[choice], true);
                player.Wait(seconds, kFrame);
                FeedKey(kKeys[choice], false);
            }
            else if (choice == i32(std::size(kKeys)))
            {
                done += '!';
                SendDamageEvent(MakeDamageEvent(HashName("Base"), soldier->GetId(), 15));
            }
            else if (choice == i32(std::size(kKeys)) + 1)
            {
                done += '|';
                player.Pause();
                player.Wait(0.7f, kFrame);
                player.GoBack();
                player.Wait(0.7f, kFrame); // the page doesn't hear the next key before it has gone
            }
            else
            {
                const u32 button = u32(choice) & 1;
                done += button == 0 ? '*' : 'o';
                FeedMouseButton(button, true);
                player.Wait(seconds, kFrame);
                FeedMouseButton(button, false);
            }
            player.Frame(kFrame);
        }
        Actor *soldier = FindActor(FindLocalCharacter());
        ASSERT_TRUE(soldier) << done;
        soldier->PhysicalObject::SetHealth(100, 100);
        player.Wait(6, kFrame);
        ASSERT_FALSE(IsPauseMenuShown()) << done;
        soldier->Teleport({-2, 0, -9}, {});
        player.Wait(0.5f, kFrame);
        ASSERT_NO_FATAL_FAILURE(player.ExpectToFire(done));
    }
    EXPECT_EQ(player.TakeOutput(), "");
}

TEST(HandsInTheFort, FireAgainWhateverCameInBetween)
{
    PlayAbout(3, 2);
}

// A long one, for changes to items or to how people move.
TEST(HandsInTheFort, DISABLED_FireAgainWhateverCameInBetween)
{
    for (u64 seed = 1; seed <= 6; ++seed)
    {
        SCOPED_TRACE(seed);
        PlayAbout(seed, 8);
    }
}

TEST(HandsInTheFort, LoadShellByShellUntilTheTriggerIsPulled)
{
    Hands player;
    UseInventoryItem(*Hands::Get().mItems.FindInventoryCategory(kWeaponGroup), HashName("shotgun"));
    player.Wait(1.5f, kFrame);
    Hands::GetGun().SetClipRounds(1);
    player.PressKey('R');
    u32 rounds = 1;
    for (u32 frame = 0; frame < 90 && rounds < 3; ++frame)
    {
        player.Frame(kFrame);
        EXPECT_LE(Hands::GetGun().GetClipRounds(), rounds + 1);
        rounds = Hands::GetGun().GetClipRounds();
    }
    EXPECT_EQ(rounds, 3u);
    player.Click();
    player.Wait(1, kFrame);
    EXPECT_EQ(Hands::GetGun().GetState(), ItemState::Ready);
    EXPECT_LE(Hands::GetGun().GetClipRounds(), 4u);
    EXPECT_EQ(player.TakeOutput(), "");
}

TEST(HandsInTheFort, CheckpointsKeepMinesAndFindHandsFree)
{
    Hands player;
    const EntityId id = FindLocalCharacter();
    for (const char *item : {"mine", "tripmine"})
    {
        ChangeInventoryItem(FindActor(id)->mItems, kItemGroup, HashName(item), 3);
    }
    player.Wait(0.2f, kFrame);
    ASSERT_TRUE(
        PlaceExplosive({.mPosition = {4, 0, -9}, .mItem = HashName("mine"), .mWireEnd = {4, 0, -9}}, *FindActor(id)));
    ASSERT_TRUE(PlaceExplosive({.mPosition = {6, 0, -9}, .mItem = HashName("tripmine"), .mWireEnd = {9, 0, -9}},
                               *FindActor(id)));
    player.Wait(2, kFrame);
    const auto hold = [&player](char what)
    {
        player.PressKey(what == 'R' ? '1' : what);
        player.Wait(1, kFrame);
        if (what == 'R')
        {
            player.Click();
            player.Wait(1.5f, kFrame);
        }
        FeedKey(what == 'R' ? 'R' : 'G', true);
        player.Wait(0.7f, kFrame);
    };
    for (const char what : {'R', '4', '5'})
    {
        hold(what);
        ASSERT_TRUE(player.ReachCheckpoint(kFrame));
        FeedKey(what == 'R' ? 'R' : 'G', false);
        if (what == '4')
        {
            SendDamageEvent(MakeDamageEvent(HashName("Base"), FindLocalCharacter(), 500)); // with it in his hand
            player.Wait(1, kFrame);
        }
        ASSERT_TRUE(player.GoToCheckpoint());
        EXPECT_GE(CountOf<Trap>(), 1u) << what;
        EXPECT_EQ(CountOf<Tripmine>(), 1u) << what;
        EXPECT_EQ(CountOf<GenericProjectile>(), 0u) << what;
        player.Wait(1, kFrame);
        ASSERT_NO_FATAL_FAILURE(player.ExpectToFire(std::string("checkpoint ") + what));
    }
    // The enemies still know him.
    FindActor(FindLocalCharacter())->Teleport({7.5f, 0, -9}, {});
    player.Wait(0.3f, kFrame);
    EXPECT_EQ(CountOf<Tripmine>(), 1u);
    AddEnemy("Drudge", {8, 0, -9});
    player.Wait(0.3f, kFrame);
    EXPECT_EQ(CountOf<Tripmine>(), 0u);
    EXPECT_EQ(player.TakeOutput(), "");
}
}
