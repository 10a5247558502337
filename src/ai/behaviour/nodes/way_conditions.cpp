// Conditions on paths: 906 tests whether there is one, 921 whether the view along it is clear, 922 whether a body fits
// through, 923 whether two places are connected, 4004 where a route ends, 4007 whether the target is within easy reach.

#include "ai/behaviour/node_types.h"
#include "ai/control/ai_controller.h"
#include "ai/navigation/nav_graph.h"
#include "ai/navigation/nav_store.h"
#include "ai/navigation/route_settings.h"
#include "ai/navigation/routes.h"
#include "ai/tasks/task_families.h"
#include "game/characters/actor.h"
#include "physics/collision/sweep.h"
#include "physics/physics_component.h"

#include <cmath>

namespace Kovra
{
namespace
{
/// Base of conditions with a start and an end.
template <u32 kId>
struct WayNode : NodeWithFields<ConditionNode, kId>
{
    explicit WayNode(u32 taskType) : NodeWithFields<ConditionNode, kId>(taskType)
    {
        this->mInterval = NodeParameter(MakeFloatValue(0));
    }
    void TransferFields(NodeFields &fields, u32) const override { fields(mFrom, mTo); }

    NodeParameter mFrom, mTo;
};

template <class Node>
bool EvaluateWay(const Node *node, BehaviourTask &task, Vector3 &outFrom, Vector3 &outTo)
{
    return node && EvaluatePosition(node->mFrom, task, outFrom) && EvaluatePosition(node->mTo, task, outTo);
}

using PathExistsNode = WayNode<906>;

class PathExistsCondition final : public TaskWithState<ConditionTask, 906, 2>
{
public:
    using TaskWithState::TaskWithState;
    bool Test(Occasion) override
    {
        Vector3 from, to;
        if (!EvaluateWay(GetNode<PathExistsNode>(), *this, from, to))
        {
            return false;
        }
        const NavQueryFilter &filter = GetController().GetHostRecord();
        NavPath path;
        NodeRoute route;
        route.SetFilter(filter);
        route.mPath = &path;
        route.mStart = from;
        route.mGoal = to;
        route.mStartNode = FindNearestNavNode(from, filter);
        route.mGoalNode = FindNearestNavNode(to, filter);
        return route.RunRoute() == RouteState::Done && !path.IsEmpty();
    }
};

struct NavVisibilityNode final : WayNode<921>
{
    using WayNode::WayNode;
    void TransferFields(NodeFields &fields, u32) const override { fields(mFrom, mTo, mIsDirectional); }

    NodeParameter mIsDirectional;
};

class NavVisibilityCondition final : public TaskWithState<ConditionTask, 921>
{
public:
    using TaskWithState::TaskWithState;
    bool Test(Occasion) override
    {
        const auto *node = GetNode<NavVisibilityNode>();
        Vector3 from, to;
        bool isDirectional;
        if (!EvaluateWay(node, *this, from, to) || !EvaluateBool(node->mIsDirectional, *this, isDirectional))
        {
            return false;
        }
        const u16 start = FindNearestNavNode(from, {}), end = FindNearestNavNode(to, {});
        if (start == kNoNavNode || end == kNoNavNode || GetNavGraph().mSight.IsEmpty())
        {
            return false;
        }
        return isDirectional ? GetNavSightInOctant(start, NavOctantOfDirection(to - from)) > Length3(to - from)
                             : !IsNavSightBlocked(start, end);
    }
};

struct SweepReachNode final : NodeWithFields<ConditionNode, 922, 2>
{
    /// Stored, so keep the values.
    enum Shape : u32
    {
        OwnBody = 0,
        BodyOfEntity = 1,
        Sphere = 2,
    };

    explicit SweepReachNode(u32 taskType) : NodeWithFields(taskType) { mInterval = NodeParameter(MakeFloatValue(0)); }
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        fields(mFrom, mTo, mShape, mEntity, mRadius);
        for (const bool &flag : mFlags)
        {
            fields(flag);
        }
        fields.If(version > 0, mIgnored);
        fields.If(version > 1, mTolerance);
    }

    NodeParameter mFrom, mTo;
    Shape mShape = OwnBody;
    NodeParameter mEntity, mRadius;
    bool mFlags[5] = {false, false, false, true, false}; // in the order of SweepFlag, from the second on
    NodeParameter mIgnored, mTolerance;
};

class SweepReachCondition final : public TaskWithState<ConditionTask, 922>
{
public:
    using TaskWithState::TaskWithState;
    bool Test(Occasion) override
    {
        const auto *node = GetNode<SweepReachNode>();
        SweepQuery query;
        Vector3 to;
        if (!EvaluateWay(node, *this, query.mStart, to) || !SetShape(*node, query))
        {
            return false;
        }
        query.mDelta = to - query.mStart;
        query.mFlags = SweepStops;
        for (u32 i = 0; i < 5; ++i)
        {
            query.mFlags |= node->mFlags[i] ? SweepFixedBodies << i : 0;
        }
        EntityId ignored;
        if (EvaluateEntity(node->mIgnored, *this, ignored))
        {
            query.mIgnoredBodies[1] = FindBody(ignored);
        }
        f32 tolerance = 1e-3f;
        EvaluateFloat(node->mTolerance, *this, tolerance);
        return Length3(SweepPhysicsWorld(query).mEnd - to) < tolerance + kSweepSkin;
    }

private:
    static BodyId FindBody(EntityId entity)
    {
        const PhysicalObject *object = FindPhysicalObject(entity);
        const PhysicsComponent *body = object ? object->GetPhysicsComponent() : nullptr;
        return body ? body->GetBodyId() : kNoBody;
    }

    bool SetShape(const SweepReachNode &node, SweepQuery &query)
    {
        EntityId entity = GetController().GetHost().GetEntityId();
        query.mIgnoredBodies[0] = FindBody(entity);
        if (node.mShape == SweepReachNode::Sphere)
        {
            f32 radius;
            const bool isKnown = EvaluateFloat(node.mRadius, *this, radius) && radius > 0;
            query.mShape = MakeUniformOrientedBox(isKnown ? radius : 1);
            query.mShapeKind = BodyShapeKind::Sphere;
            return isKnown;
        }
        if (node.mShape == SweepReachNode::BodyOfEntity)
        {
            if (!EvaluateEntity(node.mEntity, *this, entity))
            {
                return false;
            }
            query.mIgnoredBodies[0] = FindBody(entity);
        }
        const PhysicalObject *object = FindPhysicalObject(entity);
        const PhysicsComponent *body = object ? object->GetPhysicsComponent() : nullptr;
        const EntityCollisionShape *shape = body ? body->GetPhysicsComponentShape() : nullptr;
        if (shape)
        {
            query.mShape = MakeOrientedBox(shape->GetBounds());
            query.mShapeKind = body->GetPhysicsBodyShapeKind();
        }
        return shape != nullptr;
    }
};

struct SameNavRegionNode final : NodeWithFields<ConditionNode, 923>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32) const override { fields(mFrom, mTo); }

    NodeParameter mFrom, mTo;
};

class SameNavRegionCondition final : public TaskWithState<ConditionTask, 923, 1>
{
public:
    using TaskWithState::TaskWithState;
    bool Test(Occasion) override
    {
        Vector3 from, to;
        if (!EvaluateWay(GetNode<SameNavRegionNode>(), *this, from, to))
        {
            return false;
        }
        const NavQueryFilter &filter = GetController().GetHostRecord();
        const NavNode *start = GetNavNode(FindNearestNavNode(from, filter));
        const NavNode *end = GetNavNode(FindNearestNavNode(to, filter));
        return start && end && start->mZone == end->mZone;
    }
};

struct RouteEndNode final : NodeWithFields<ConditionNode, 4004>
{
    explicit RouteEndNode(u32 taskType) : NodeWithFields(taskType) { mInterval = NodeParameter(MakeFloatValue(0)); }
    ~RouteEndNode() override { delete mSettings; }
    void TransferFields(NodeFields &fields, u32) const override
    {
        fields(mKind, mSettingsKind);
        if (fields.IsReading())
        {
            delete std::exchange(fields.Edit(mSettings), CreateRouteSettings(mSettingsKind));
        }
        if (mSettings)
        {
            fields.Stored(*mSettings);
        }
        fields(mStart, mResult);
    }

    RouteKind mKind = RouteKind::ReachSpot;
    RouteSettingsKind mSettingsKind{};
    RouteSettings *mSettings = nullptr; // owned
    NodeParameter mStart, mResult;
};

class RouteEndCondition final : public TaskWithState<ConditionTask, 4004>
{
public:
    using TaskWithState::TaskWithState;
    bool Test(Occasion) override
    {
        const auto *node = GetNode<RouteEndNode>();
        Vector3 start;
        NavigationRoute *route = node && node->mSettings && EvaluatePosition(node->mStart, *this, start)
                                     ? CreateRoute(node->mKind)
                                     : nullptr;
        bool isFound = false;
        if (route && route->IsKindOf(u32(RouteKind::ReachSpot)))
        {
            auto &spot = static_cast<SpotRoute &>(*route);
            spot.ApplySettings(*node->mSettings, *this);
            spot.SetFilter(GetController().GetHostRecord());
            spot.mStartNode = FindNearestNavNode(start, spot.GetFilter());
            isFound = spot.RunRoute() == RouteState::Done && spot.HasResult() &&
                      AssignParameter(node->mResult, *this, MakeVector3Value(spot.mResult));
        }
        ReleaseRoute(route);
        return isFound;
    }
};

using TargetNearNode = NodeWithFields<ConditionNode, 4007>;

class TargetNearCondition final : public TaskWithState<ConditionTask, 4007>
{
public:
    using TaskWithState::TaskWithState;
    bool Test(Occasion) override
    {
        constexpr u16 kNotFromHere = 0x600;
        constexpr f32 kNear = 6, kSameHeight = 0.5f; // metres
        AiController &controller = GetController();
        const Vector3 place = controller.GetHostPosition();
        const NavNode *under = GetNavNode(FindNearestNavNode(place, controller.GetHostRecord()));
        if (!controller.HasThreat() || (under && under->mFlags & kNotFromHere))
        {
            return false;
        }
        const PhysicalObject *target = FindPhysicalObject(controller.GetCurrentTargetId());
        const Vector3 way = target ? target->GetPosition() - place : Vector3();
        return Length3(way) <= kNear || std::fabs(way.y) <= kSameHeight;
    }
};
}

const NodeType kPathExistsNodeType{
    906, MakeNode<PathExistsNode>, MakeTask<PathExistsCondition>(), MakeTask<PathExistsCondition>()};
const NodeType kNavVisibilityNodeType{
    921, MakeNode<NavVisibilityNode>, MakeTask<NavVisibilityCondition>(), MakeTask<NavVisibilityCondition>()};
const NodeType kSweepReachNodeType{
    922, MakeNode<SweepReachNode>, MakeTask<SweepReachCondition>(), MakeTask<SweepReachCondition>()};
const NodeType kSameNavRegionNodeType{
    923, MakeNode<SameNavRegionNode>, MakeTask<SameNavRegionCondition>(), MakeTask<SameNavRegionCondition>()};
const NodeType kRouteEndNodeType{4004, MakeNode<RouteEndNode>, MakeTask<RouteEndCondition>()};
const NodeType kTargetNearNodeType{4007, MakeNode<TargetNearNode>, MakeTask<TargetNearCondition>()};
}
