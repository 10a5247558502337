// Neither half of the Sluice has an advantage: paths and lines of sight are alike.

#include "ai/navigation/nav_store.h"
#include "data/sluice/sluice_plan.h"
#include "physics/collision/static_world.h"
#include "resources/chunks/chunk_file.h"
#include "tests/support/find_way.h"
#include "tests/support/game_driver.h"

#include <algorithm>

namespace Kovra
{
namespace
{
class SluiceWays : public testing::Test
{
protected:
    void SetUp() override
    {
        StartStaticWorld();
        StartNavigation();
        ASSERT_TRUE(LoadChunkFile((GameDriver::GetBuiltDataFolder() + "/" + kSluiceFile).c_str()));
        ASSERT_GT(GetNavNodeCount(), 1000u);
    }
    void TearDown() override
    {
        StopNavigation();
        FreeStaticCollisionQuads();
    }

    static f32 GetLength(const Vector3 &from, const Vector3 &to)
    {
        f32 length = 0;
        Vector3 last = from;
        const std::vector<Vector3> way = FindWay(from, to);
        for (const Vector3 &place : way)
        {
            length += Length3(place - last);
            last = place;
        }
        return way.empty() ? -1 : length;
    }

    /// Returns the length from the nearest start of a team.
    static f32 GetLengthFromStart(bool isEastern, const Vector3 &to)
    {
        f32 shortest = 1e9f;
        for (const Vector3 &start : kSluiceStarts)
        {
            const f32 length = GetLength(isEastern ? Turned(start) : start, isEastern ? Turned(to) : to);
            EXPECT_GT(length, 0);
            shortest = std::min(shortest, length);
        }
        return shortest;
    }

    static bool IsFree(const Vector3 &eye, const Vector3 &target)
    {
        RayQuery query = {.mStart = eye, .mDirection = target - eye};
        query.mLength = NormaliseVector3(query.mDirection);
        RayHit hit(query.mLength);
        return !RayTestStaticQuads(query, hit);
    }
};
}

TEST_F(SluiceWays, AreAsLongForBothTeams)
{
    constexpr struct
    {
        const char *mName;
        Vector3 mPlace;
    } kGoals[] = {{"the middle of the bridge", At(0, 0, 0)},
                  {"the canal", At(-3, 0, -3)},
                  {"its own dam", At(-3, 14, 4)},
                  {"its own gun", At(-3.6f, 14, 4)},
                  {"the platform", At(-14.6f, -5.4f, 4)},
                  {"the top of the tower", At(-27, 14.6f, 8)},
                  {"the windlass", At(-6.3f, -2.5f, 0)},
                  {"the other's flag", Turned(kSluiceFlag)},
                  {"the other dam", At(-3, -15, 4)}};
    for (const auto &goal : kGoals)
    {
        const f32 west = GetLengthFromStart(false, goal.mPlace), east = GetLengthFromStart(true, goal.mPlace);
        std::printf("To %s: %.1f and %.1f m\n", goal.mName, double(west), double(east));
        EXPECT_NEAR(west, east, 1) << goal.mName;
    }
}

/// Players on these ways turn the same corners in both halves, and are exposed to fire equally often.
TEST_F(SluiceWays, AreAlikeInBothHalves)
{
    u32 others = 0;
    for (u32 node = 0; node < GetNavNodeCount(); ++node)
    {
        const Vector3 twin = Turned(GetNavNode(node)->mPosition);
        const NavNode *nearest = GetNavNode(FindNearestNavNode(twin, {}));
        others += !nearest || Length3(nearest->mPosition - twin) > 0.02f;
    }
    EXPECT_LT(others * 20, GetNavNodeCount()) << others;
}

TEST_F(SluiceWays, BeginWhereThereIsRoom)
{
    std::vector<Vector3> starts = WithTwins(kSluiceStarts);
    const std::vector<Vector3> loners = WithTwins(kSluiceLoners);
    starts.insert(starts.end(), loners.begin(), loners.end());
    for (const Vector3 &start : starts)
    {
        const NavNode *node = GetNavNode(FindNearestNavNode(start, {}));
        ASSERT_TRUE(node);
        EXPECT_LT(Length3(node->mPosition - start), 0.6f) << "x " << start.x << ", z " << start.z;
    }
}

TEST_F(SluiceWays, LeadBackFromEverywhere)
{
    for (u32 node = 0; node < GetNavNodeCount(); ++node)
    {
        const Vector3 &place = GetNavNode(node)->mPosition;
        EXPECT_FALSE(FindWay(place, kSluiceStarts[0]).empty() && Length3(place - kSluiceStarts[0]) > 1)
            << "x " << place.x << ", z " << place.z << ", height " << -place.y;
    }
}

/// The lighter's gunwale is too high to step over and too broad to vault.
TEST_F(SluiceWays, LeadOutOfTheLighterUnderTheBridge)
{
    constexpr Vector3 kFallen[] = {At(0, 0, -2.88f), At(-0.3f, -3.2f, -2.88f)};
    for (const Vector3 &fallen : WithTwins(kFallen))
    {
        const NavNode *node = GetNavNode(FindNearestNavNode(fallen, {}));
        ASSERT_TRUE(node);
        EXPECT_LT(Length3(node->mPosition - fallen), 0.6f) << "x " << fallen.x << ", z " << fallen.z;
        EXPECT_FALSE(FindWay(fallen, kSluiceStarts[0]).empty());
    }
}

TEST_F(SluiceWays, NobodySeesTheStartsOfTheOthers)
{
    for (u32 node = 0; node < GetNavNodeCount(); ++node)
    {
        const Vector3 &place = GetNavNode(node)->mPosition;
        for (const Vector3 &start : kSluiceStarts)
        {
            const Vector3 seen = place.x > 0 ? start : Turned(start);
            ASSERT_FALSE(IsFree(place + kWorldUp * 1.6f, seen + kWorldUp * 1.3f))
                << "from x " << place.x << ", z " << place.z << ", height " << -place.y;
        }
    }
}
}
