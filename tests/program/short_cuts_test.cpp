// Ways that need a move: over low walls, down from ledges, and leaps.

#include "ai/characters/character_controller.h"
#include "ai/navigation/navigation.h"
#include "ai/perception/character_brain.h"
#include "ai/tasks/follow_path.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/core/class_instance_table.h"
#include "game/characters/animation_events.h"
#include "game/moves/framework/game_move.h"
#include "game/moves/framework/move_requests.h"
#include "game/objects/animation_entries.h"
#include "tests/program/fort_people.h"
#include "tests/program/player.h"

#include <vector>

namespace Kovra
{
namespace
{
struct ShortWay
{
    Vector3 mStart, mEnd;
};

class ShortCuts : public testing::Test
{
protected:
    void SetUp() override
    {
        ASSERT_TRUE(mGame.StartLevel(Names::kFortLevel));
        EmptyTheFort(mGame);
    }

    static std::vector<ShortWay> FindLinks(u16 type)
    {
        std::vector<ShortWay> ways;
        for (u32 i = 0; i < GetNavNodeCount(); ++i)
        {
            for (const NavLink &link : GetNavNode(i)->GetLinks())
            {
                if (link.mTypes & type)
                {
                    ways.push_back({GetNavNode(i)->mPosition, GetNavNode(link.mTarget)->mPosition});
                }
            }
        }
        return ways;
    }

    /// Sends a character over some of the fort's links. Each time he must arrive, using that move.
    void Cross(u16 type, const char *who, NameHash move, u32 count)
    {
        const std::vector<ShortWay> ways = FindLinks(type);
        ASSERT_GE(ways.size(), count);
        for (u32 i = 0; i < count; ++i)
        {
            const ShortWay &way = ways[i * ways.size() / count];
            SCOPED_TRACE(testing::Message()
                         << who << " from " << way.mStart.x << ' ' << way.mStart.y << ' ' << way.mStart.z << " to "
                         << way.mEnd.x << ' ' << way.mEnd.y << ' ' << way.mEnd.z);
            Actor &walker = AddEnemy(who, way.mStart);
            const EntityId id = walker.GetId();
            mGame.Wait(0.3f);
            auto *mind = static_cast<CharacterAiController *>(walker.GetAi());
            mind->ClearTaskStack();
            auto *walk = static_cast<FollowPathTask *>(mind->PushTask(FollowPathTask::kType, true));
            ASSERT_TRUE(walk && walk->PlanPathTo(way.mEnd) && walk->StartFollowing());
            const f32 length = GetPathLengthFrom(walk->GetPath(), {way.mStart, 0});
            bool hasMoved = false, isThere = false;
            for (f32 time = 0; time < 6 && !isThere; time += GameDriver::kFrameTime)
            {
                mGame.Frame(GameDriver::kFrameTime);
                const ActorClient *body = FindActorClient(id);
                ASSERT_TRUE(body);
                const MoveManager *moves = body->GetMoveManager();
                hasMoved |= moves && moves->GetCurrentMove() && moves->GetCurrentMove()->GetId() == move;
                isThere = Length3(body->GetPosition() - way.mEnd) < 0.7f;
            }
            EXPECT_LT(length, 8);
            EXPECT_TRUE(hasMoved);
            const auto raisesDust = [id] { return FindActorClient(id)->GetAnimationEntries()->IsPlaying(kLandingSet); };
            EXPECT_TRUE(type != NavLinkSniperJump || mGame.WaitUntil(raisesDust, GameDriver::kFrameTime));
            EXPECT_TRUE(isThere) << "is at " << FindActorClient(id)->GetPosition().x << ' '
                                 << FindActorClient(id)->GetPosition().y << ' ' << FindActorClient(id)->GetPosition().z;
            DestroyEntityAndNotify(*FindActor(id));
            mGame.Wait(0.05f);
        }
    }

    Player mGame{kQuick};
};
}

TEST_F(ShortCuts, TheDeadVaultLowWalls)
{
    Cross(NavLinkVault, "Drudge", MoveId::kVault, 4);
}

TEST_F(ShortCuts, RiflemenDropFromLedges)
{
    Cross(NavLinkLongFall, "Rifleman", MoveId::kFall, 4);
}

TEST_F(ShortCuts, ClimbersLeap)
{
    Cross(NavLinkSniperJump, "Climber", MoveId::kJump, 4);
}

/// Hunters climb over a low wall to reach a player behind it, instead of walking around it.
TEST_F(ShortCuts, HuntersComeOverTheWall)
{
    const std::vector<ShortWay> ways = FindLinks(NavLinkVault);
    ASSERT_FALSE(ways.empty());
    const ShortWay &way = ways[ways.size() / 2];
    const Vector3 step = Normalised({way.mEnd.x - way.mStart.x, 0, way.mEnd.z - way.mStart.z});
    const ActorClient &player = *FindLocalPlayerActor();
    gLogicHooks.mPlaceObject(player.GetId(), way.mEnd + step, {});
    mGame.Wait(0.3f);
    const EntityId id = AddEnemy("Drudge", way.mStart - step).GetId();
    mGame.Wait(0.1f);
    GetCharacterBrain(*FindActor(id))->AcquireNearestTarget(true);
    const auto vaults = [id]
    { return FindActorClient(id) && FindActorClient(id)->GetCurrentMoveKind() == MoveKind::Vault; };
    EXPECT_TRUE(mGame.WaitUntil(vaults));
}
}
