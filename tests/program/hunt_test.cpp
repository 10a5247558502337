// From the first glance to the first blow: a player stands behind a wall, steps out, and is hunted down, although a way
// is closed in front of the hunter.

#include "ai/characters/character_controller.h"
#include "ai/navigation/nav_graph.h"
#include "ai/perception/character_brain.h"
#include "ai/tasks/follow_path.h"
#include "data/fort/fort_plan.h"
#include "entity/classes/logic/logic_hooks.h"
#include "physics/collision/ray_cast.h"
#include "tests/program/fort_people.h"
#include "tests/program/player.h"

#include <string>

namespace Kovra
{
namespace
{
struct Hunt
{
    std::string mEvents; // in their order
    f32 mNoticed = 0;    // seconds after he stepped out
    Vector3 mHunter, mPrey;
};

/// Returns the nearest place that can't be seen from `from`.
Vector3 FindHidingPlace(const Vector3 &from, const Vector3 &near)
{
    constexpr f32 kEyes = 1.6f;
    Vector3 best;
    f32 least = 1e30f;
    for (u32 i = 0; i < GetNavNodeCount(); ++i)
    {
        const Vector3 place = GetNavNode(i)->mPosition;
        const f32 distance = Length3(place - near);
        bool isHidden = distance < least;
        for (f32 height = 0.3f; isHidden && height < 1.9f; height += 0.4f)
        {
            const Vector3 eye = from + kWorldUp * kEyes, way = place + kWorldUp * height - eye;
            RayHit wall;
            isHidden =
                RayTestStaticWorld({.mStart = eye, .mDirection = Normalised(way), .mLength = Length3(way)}, wall);
        }
        if (isHidden)
        {
            least = distance;
            best = place;
        }
    }
    return best;
}

/// Closes all links that the hunter is about to cross.
void CloseWay(const FollowPathTask &walk, const Vector3 &hunter)
{
    for (const PathPoint &point : walk.GetPath())
    {
        const f32 away = Length3(point.mPosition - hunter);
        for (u32 link = 0; GetNavNode(point.mNode) && away > 2.5f && away < 4.5f; ++link)
        {
            if (link >= GetNavNode(point.mNode)->mLinkCount)
            {
                break;
            }
            SetNavLinkBlocked(point.mNode, link, true);
        }
    }
}

Hunt PlayHunt(f32 frame)
{
    Hunt hunt;
    Player game(kQuick);
    EXPECT_TRUE(game.StartLevel(Names::kFortLevel));
    EmptyTheFort(game);
    game.Wait(0.5f);
    const Vector3 post = At(-4, 1, 0), yard = At(-1, -8, 0);
    const EntityId prey = FindLocalPlayerActor()->GetId();
    gLogicHooks.mPlaceObject(prey, yard, {});
    const Actor &hunter = AddEnemy("Drudge", post); // looks there
    const CharacterAiController &mind = *GetCharacterMind(hunter);
    gLogicHooks.mPlaceObject(prey, FindHidingPlace(post, yard), {});
    game.Wait(2, frame);
    EXPECT_EQ(mind.GetCurrentTargetId(), kNoEntity) << "through a wall";

    gLogicHooks.mPlaceObject(prey, yard, {});
    const f32 health = FindLocalPlayerActor()->GetHealth();
    const auto findRecord = [&] { return mind.GetBrain()->GetTargetMemory().FindRecord(prey); };
    const auto findWalk = [&]
    {
        BehaviourTask *top = mind.GetTaskStackTop();
        return top ? static_cast<FollowPathTask *>(FindChildTaskOfType(*top, FollowPathTask::kType, true)) : nullptr;
    };
    bool isClosed = false;
    const auto happens = [&](const char *event, bool isSo)
    {
        if (isSo && hunt.mEvents.find(event) == std::string::npos)
        {
            hunt.mEvents += event;
            return true;
        }
        return false;
    };
    f32 time = 0;
    for (; time < 20 && FindLocalPlayerActor()->GetHealth() == health; time += frame)
    {
        game.Frame(frame);
        happens("noticed ", findRecord() != nullptr);
        if (happens("sure ", mind.GetCurrentTargetId() == prey))
        {
            hunt.mNoticed = time;
        }
        const FollowPathTask *walk = findWalk();
        const bool isOnHisWay = walk && walk->GetPath().GetCount() > 4 && Length3(hunter.GetPosition() - post) > 1;
        if (!isClosed && happens("walks ", isOnHisWay))
        {
            CloseWay(*walk, hunter.GetPosition());
            isClosed = true;
        }
        happens("near ", Length3(hunter.GetPosition() - yard) < 3);
    }
    happens("hits", time < 20);
    hunt.mHunter = hunter.GetPosition();
    hunt.mPrey = FindLocalPlayerActor()->GetPosition();
    EXPECT_EQ(game.TakeOutput(), "");
    return hunt;
}
}

TEST(Hunt, GoesTheSameWayAtAnyFrameRate)
{
    const Hunt slow = PlayHunt(1.0f / 30), again = PlayHunt(1.0f / 30), fast = PlayHunt(1.0f / 120);
    EXPECT_EQ(slow.mEvents, "noticed sure walks near hits");
    EXPECT_EQ(fast.mEvents, slow.mEvents);
    for (const Hunt &hunt : {slow, fast})
    {
        EXPECT_GT(hunt.mNoticed, 0.3f);
        EXPECT_LT(hunt.mNoticed, 2.5f);
    }
    EXPECT_EQ(again.mNoticed, slow.mNoticed);
    EXPECT_TRUE(again.mHunter == slow.mHunter && again.mPrey == slow.mPrey) << "the same play ends in another way";
}
}
