// Riflemen fight from a distance, apart from each other, and from cover.

#include "data/fort/fort_plan.h"
#include "entity/classes/logic/logic_hooks.h"
#include "game/characters/damage_event.h"
#include "game/moves/moves.h"
#include "game/weapons/firearm.h"
#include "tests/program/fort_people.h"
#include "tests/program/player.h"

#include <algorithm>
#include <cstdio>
#include <map>

namespace Kovra
{
namespace
{
struct Stand
{
    const char *mName;
    Vector3 mPlayer;
    std::vector<Vector3> mMore; // riflemen besides the guards
};

class Riflemen : public testing::TestWithParam<u32>
{
protected:
    /// The longest time without interruption, in seconds.
    struct Times
    {
        void Note(u64 who, bool isSo, f32 step)
        {
            f32 &now = mNow[who];
            now = isSo ? now + step : 0;
            mLongest = std::max(mLongest, now);
        }
        std::map<u64, f32> mNow;
        f32 mLongest = 0;
    };
};
}

/// For tests of where riflemen stand: those who run from a grenade go wherever they can.
static void TakeGrenades(Actor &rifleman)
{
    if (InventoryCategory *items = rifleman.mItems.FindInventoryCategory(kItemGroup))
    {
        while (items->GetItems().mCount > 0)
        {
            items->RemoveItem(items->GetItems()[0]->GetId());
        }
    }
}

/// On the bridge, in the gate and on stairs, two riflemen have to stand close behind each other.
static bool StandsWithRoom(const Actor &rifleman)
{
    const Vector3 &place = rifleman.GetPosition();
    return std::fabs(place.y) < 0.5f && !(place.z > -42 && place.z < -13);
}

TEST_P(Riflemen, KeepTheirDistance)
{
    constexpr f32 kStep = 0.1f; // seconds
    // In seconds. Riflemen may shoot for 3 before they step back or aside. One who passes the player on the way to
    // his flank strikes him, and walks off.
    constexpr f32 kLongestNear = 8, kLongestTogether = 6;
    const Stand stands[] = {
        {"before the bridge", At(0, -46, 0), {}},
        {"in the yard", At(-2, -4, 0), {At(-12, -11, 0), At(-9, -11, 0), At(12, 11, 0), At(12, 8, 0)}}};
    for (const Stand &stand : stands)
    {
        SCOPED_TRACE(stand.mName);
        Player game({.mDrawsWorld = false, .mSeed = GetParam()});
        ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
        const EntityId soldier = FindLocalPlayerActor()->GetId();
        gLogicHooks.mPlaceObject(soldier, stand.mPlayer, {});
        game.Wait(0.5f);
        for (Actor *actor : GetActors())
        {
            if (actor->mPlayer == kNoEntity && actor->mBlueprintName != HashName("Rifleman"))
            {
                DestroyEntityAndNotify(*actor); // they would take up the room around him
            }
        }
        for (const Vector3 &place : stand.mMore)
        {
            AddEnemy("Rifleman", place);
        }
        game.Wait(0.5f);
        for (Actor *actor : GetActors())
        {
            if (actor->mPlayer == kNoEntity)
            {
                TakeGrenades(*actor);
            }
        }
        game.Click();
        Times near, together;
        f32 nearest = 1e9f, sum = 0;
        u32 shots = 0, count = 0;
        std::map<EntityId, u32> rounds;
        for (f32 time = 0; time < 60; time += kStep)
        {
            game.Wait(kStep);
            Actor *player = FindActor(soldier);
            ASSERT_TRUE(player);
            player->PhysicalObject::SetHealth(1000, 1000);
            std::vector<const Actor *> riflemen;
            for (const Actor *actor : GetActors())
            {
                if (actor->mBlueprintName == HashName("Rifleman") && actor->GetHealth() > 0)
                {
                    riflemen.push_back(actor);
                }
            }
            for (const Actor *one : riflemen)
            {
                const f32 distance = Length3(one->GetPosition() - player->GetPosition());
                near.Note(one->GetId(), distance < 5, kStep);
                nearest = std::min(nearest, distance);
                if (distance < 30)
                {
                    sum += distance;
                    ++count;
                }
                if (const Item *weapon = one->GetCurrentWeapon())
                {
                    const u32 left = static_cast<const Firearm *>(weapon)->GetClipRounds();
                    shots += left < rounds[one->GetId()];
                    rounds[one->GetId()] = left;
                }
                for (const Actor *other : riflemen)
                {
                    const bool isClose = other->GetId() > one->GetId() && StandsWithRoom(*one) &&
                                         StandsWithRoom(*other) &&
                                         Length3(other->GetPosition() - one->GetPosition()) < 1.5f;
                    together.Note(u64(one->GetId()) << 32 | other->GetId(), isClose, kStep);
                }
            }
        }
        std::printf("Seed %u, %s: nearest %.1f m, on average %.1f m, %.1f s nearer than 5 m, %.1f s side by side, "
                    "%u shots\n",
                    GetParam(),
                    stand.mName,
                    double(nearest),
                    double(sum / f32(std::max(count, 1u))),
                    double(near.mLongest),
                    double(together.mLongest),
                    shots);
        EXPECT_LT(near.mLongest, kLongestNear);
        EXPECT_LT(together.mLongest, kLongestTogether);
        EXPECT_GT(shots, 10u);
        EXPECT_EQ(game.TakeOutput(), "");
    }
}

INSTANTIATE_TEST_SUITE_P(Seeds, Riflemen, testing::Range(1u, 6u));

/// At each of these places the rifleman is exposed to the player, with cover within 10 m.
TEST(RiflemenUnderFire, GoIntoCover)
{
    constexpr f32 kStep = 0.1f, kLongest = 10; // seconds
    Player game({.mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    EmptyTheFort(game);
    const EntityId soldier = FindLocalPlayerActor()->GetId();
    FindActor(soldier)->mDowned.mIsInvulnerable = true;
    gLogicHooks.mPlaceObject(soldier, At(-1, -11, 0), {});
    for (const Vector3 &place : {At(-7, 4, 0), At(2, 2.5f, 0), At(8, 1, 0), At(7, 7, 0)})
    {
        const EntityId id = AddEnemy("Rifleman", place).GetId();
        game.Wait(0.5f);
        f32 time = 0;
        for (bool isCovered = false; !isCovered && time < kLongest; time += kStep)
        {
            if (std::fmod(time, 1.0f) < kStep)
            {
                SendDamageEvent(MakeDamageEvent(HashName("Base"), id, 1, soldier));
            }
            game.Wait(kStep);
            const ActorClient *body = FindActorClient(id);
            isCovered = body && IsInAiCover(*body);
        }
        EXPECT_LT(time, kLongest) << place.x << " " << place.z;
        DestroyEntityAndNotify(*FindActor(id));
    }
}
}
