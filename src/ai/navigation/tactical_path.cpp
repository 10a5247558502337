#include "ai/navigation/tactical_path.h"

#include "ai/navigation/graph_search.h"
#include "core/maths/random.h"
#include "entity/core/class_instance_table.h"
#include "game/objects/markup_nodes.h"

namespace Kovra
{
static const TacticalNode *FindTacticalNode(EntityId id)
{
    const Node *node = GetNodes().FindClassInstance(id);
    return node && node->IsKindOf(TacticalNode::kClass) ? static_cast<const TacticalNode *>(node) : nullptr;
}

namespace
{
struct TacticalNetwork
{
    EntityId mGoal;
    Vector3 mOrigin;
    bool mIsFlanking;

    f32 Estimate(EntityId) const { return 0; }
    template <class Visit>
    void VisitNeighbours(const SearchPlace &from, Visit visit) const
    {
        const TacticalNode *node = FindTacticalNode(from.mNode);
        for (u32 i = 0; node && i < node->mLinks[0].GetCount(); ++i)
        {
            if (const TacticalNode *next = FindTacticalNode(node->mLinks[0][i]))
            {
                visit(next->GetId(), mIsFlanking ? GetCost(from, *node, *next) : 1);
            }
        }
    }

private:
    /// Penalises turning back, and running straight at the target from far away.
    f32 GetCost(const SearchPlace &from, const TacticalNode &node, const TacticalNode &next) const
    {
        const Vector3 way = Normalised(next.mPosition - node.mPosition), back = mOrigin - node.mPosition;
        const TacticalNode *before = from.mBefore ? FindTacticalNode(from.mBefore->mNode) : nullptr;
        const f32 turn = Dot3(way, Normalised(before ? node.mPosition - before->mPosition : -back));
        f32 cost = turn < 0 ? -50 * turn : turn > 0 && turn < 0.15f ? 20 * turn : turn < 0.85f ? 5 * turn : 0;
        if (const TacticalNode *goal = FindTacticalNode(mGoal))
        {
            const Vector3 ahead = goal->mPosition - node.mPosition;
            const f32 towards = Dot3(way, Normalised(ahead));
            const bool isStillFar = Length3(back) < 0.5f * Length3(ahead);
            cost += towards < -0.35f                ? -100 * towards
                    : towards < 0                   ? -towards
                    : towards > 0.85f && isStillFar ? 100 * towards
                                                    : 0;
        }
        const f32 home = Dot3(way, Normalised(back));
        return cost + (home > 0.35f ? 40 * home : 0);
    }
};
}

/// Finds the nearest node, or one in a better direction that isn't much farther away. Returns kNoEntity if there is
/// none.
static EntityId FindEnd(const Vector3 &place, const Vector3 &direction, bool mustLieAhead)
{
    constexpr f32 kFarthest = 50, kMuchFarther = 30; // metres
    const Node *nearest = nullptr, *best = nullptr;
    f32 least = 1e30f, bestDistance = 0, most = -2;
    for (const Node *node : GetNodes())
    {
        const Vector3 way = node->mPosition - place;
        const f32 distance = Length3(way), facing = Dot3(direction, Normalised(way));
        if (!node->IsKindOf(TacticalNode::kClass) || (mustLieAhead && facing < 0))
        {
            continue;
        }
        if (distance < least)
        {
            least = distance;
            nearest = node;
        }
        if (distance < kFarthest && facing > most)
        {
            most = facing;
            bestDistance = distance;
            best = node;
        }
    }
    const Node *end = best && bestDistance - least <= kMuchFarther ? best : nearest;
    return end ? end->GetId() : kNoEntity;
}

bool PlanTacticalPath(TacticalPath &route, const Vector3 &from, const Vector3 &target, bool isFlanking)
{
    constexpr f32 kOtherSide = 0.31f; // probability
    const Vector3 way = target - from;
    Vector3 start = Normalised(way);
    if (isFlanking)
    {
        start = Normalised(Vector3{way.z, 0, -way.x}) * (RandomUnitFloat() < kOtherSide ? -1.0f : 1.0f);
    }
    const EntityId first = FindEnd(from, start, true), last = FindEnd(target, -start, false);
    const TacticalNode *node = FindTacticalNode(first);
    if (!node || last == kNoEntity || Length3(node->mPosition - from) > Length3(way))
    {
        return false;
    }
    route.mNext = 0;
    return FindGraphPath(TacticalNetwork{last, from, isFlanking}, first, route.mNodes);
}
}
