// 102 keeps within a range of distances from somebody, and changes its place from time to time. 1030 makes one step out
// of the way.

#include "ai/behaviour/node_types.h"
#include "ai/navigation/nav_filter.h"
#include "ai/navigation/nav_graph.h"
#include "ai/tasks/walk_task.h"
#include "core/maths/random.h"
#include "entity/core/base_entity.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_lists.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "physics/collision/ray_cast.h"
#include "physics/collision/sweep.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
struct FollowObjectAction final : NodeWithFields<ActionNode, 102, 1>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        if (version > 0)
        {
            fields(mTarget, mNearest, mFarthest);
            return;
        }
        fields.ReadEntity(mTarget, 2);
        fields.ReadNumber(mNearest);
        fields.ReadNumber(mFarthest);
    }

    NodeParameter mTarget;
    NodeParameter mNearest, mFarthest; // metres
};

class KeepDistanceTask final : public TaskWithState<WalkTask, 102, 2>
{
public:
    using TaskWithState::TaskWithState;
    void TransferState(RecordFields &state) const override { state(mTarget, mRestTime); }

    bool Start() override
    {
        StartTask(*this);
        const auto *node = GetNode<FollowObjectAction>();
        Vector3 place;
        mRestTime = 0;
        const bool canFollow = node && EvaluateEntity(node->mTarget, *this, mTarget) && ReadBand() && FindTarget(place);
        if (!canFollow)
        {
            EndTask(*this, false);
        }
        return canFollow;
    }

    void Think(f32 step) override
    {
        Vector3 place;
        if (HasFlag(Done))
        {
            return;
        }
        if (!ReadBand() || !FindTarget(place))
        {
            EndTask(*this, false);
            return;
        }
        const f32 distance = Length3(place - GetController().GetHostPosition());
        const Walk walk = UpdateWalk();
        const bool isWalking = walk == Walk::Planning || walk == Walk::Walking;
        mSinceReplan += step;
        if (walk == Walk::Failed)
        {
            EndTask(*this, false);
        }
        else if (isWalking)
        {
            Follow(place, distance);
        }
        else if (distance < mNearest || distance > mFarthest)
        {
            GoTowardsBand(place, distance);
        }
        else
        {
            Rest(place, step);
        }
    }

private:
    bool ReadBand()
    {
        const auto *node = GetNode<FollowObjectAction>();
        return node && EvaluateFloat(node->mNearest, *this, mNearest) &&
               EvaluateFloat(node->mFarthest, *this, mFarthest);
    }
    bool FindTarget(Vector3 &outPlace) const
    {
        const BaseEntity *target = FindEntity(mTarget);
        return target && target->GetPosition(outPlace);
    }
    f32 GetPreferred() const { return mNearest + RandomFloatInRange(0.3f, 0.7f) * (mFarthest - mNearest); }

    void GoTowardsBand(const Vector3 &place, f32 distance)
    {
        mGoal = place;
        mSinceReplan = 0;
        mIsFleeing = distance < mNearest;
        mIsStrolling = false;
        mWanted = GetPreferred();
        if ((mIsFleeing ? WalkAwayFrom(place, mWanted) : WalkTo(place)) == Walk::Failed)
        {
            EndTask(*this, false);
        }
    }

    void Follow(const Vector3 &place, f32 distance)
    {
        constexpr f32 kMoved = 1, kReplan = 1; // metres, seconds
        // The path counts, too: a target behind a wall isn't near yet.
        const FollowPathTask *path = FindPathTask(*this);
        const f32 left = path && !path->GetPath().IsEmpty() ? GetPathLengthLeft(*path) : distance;
        const bool isThere = mIsFleeing ? distance >= mWanted : std::max(distance, left) <= mWanted;
        const bool mustChange =
            mIsStrolling ? distance < mNearest || distance > mFarthest : Length3(place - mGoal) >= kMoved;
        if (isThere && !mIsStrolling)
        {
            StopWalking();
        }
        else if (mSinceReplan > kReplan && mustChange)
        {
            GoTowardsBand(place, distance);
        }
    }

    /// Looks at the target for a while, then goes to another place around it.
    void Rest(const Vector3 &place, f32 step)
    {
        mIsStrolling = false;
        if (mRestTime <= 0)
        {
            mRestTime = RandomFloatInRange(5, 15);
        }
        mRestTime -= step;
        GetController().RequestFacing(place - GetController().GetHostPosition(), {});
        if (mRestTime <= 0)
        {
            const f32 angle = RandomFloatInRange(-kPi, kPi);
            mIsStrolling = true;
            if (WalkTo(place + Vector3{std::sin(angle), 0, std::cos(angle)} * GetPreferred()) == Walk::Failed)
            {
                StopWalking(); // no place to stand there
            }
        }
    }

    EntityId mTarget = kNoEntity;
    f32 mNearest = 0, mFarthest = 0, mWanted = 0; // metres
    f32 mRestTime = 0, mSinceReplan = 0;          // seconds
    bool mIsFleeing = false, mIsStrolling = false;
    Vector3 mGoal;
};

struct SideStepAction final : NodeWithFields<ActionNode, 1030, 2>
{
    explicit SideStepAction(u32 taskType) : NodeWithFields(taskType) { mNotifies = true; }
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        if (version == 0)
        {
            fields.GetStream().Fail("a step to the side, of an old version");
            return;
        }
        fields(mPlace);
        fields.If(version > 1, mStep, mFree, mTriesAway);
    }

    NodeParameter mPlace;       // to get away from
    NodeParameter mStep, mFree; // metres
    NodeParameter mTriesAway;   // tries straight away from the place first
};

class SideStepTask final : public TaskWithState<WalkTask, 1030, 1>
{
public:
    using TaskWithState::TaskWithState;

    bool Start() override
    {
        StartTask(*this);
        Vector3 goal;
        const bool canGo = FindGoal(goal) && WalkTo(goal) != Walk::Failed;
        if (!canGo)
        {
            EndTask(*this, false);
        }
        return canGo;
    }
    /// Ends after loading, as it isn't worth going on.
    void OnFrame() override
    {
        if (HasFlag(Running))
        {
            EndTask(*this, false);
        }
    }
    void Think(f32) override
    {
        const Walk walk = UpdateWalk();
        if (!HasFlag(Done) && (walk == Walk::Arrived || walk == Walk::Failed))
        {
            EndTask(*this, walk == Walk::Arrived);
        }
    }

private:
    bool FindGoal(Vector3 &outGoal)
    {
        const auto *node = GetNode<SideStepAction>();
        Vector3 place;
        f32 step, room;
        bool triesAway;
        if (!node || !EvaluatePosition(node->mPlace, *this, place) || !EvaluateFloat(node->mStep, *this, step) ||
            !EvaluateFloat(node->mFree, *this, room) || !EvaluateBool(node->mTriesAway, *this, triesAway))
        {
            return false;
        }
        const Vector3 here = GetController().GetHostPosition();
        const Vector3 away = Normalised(Vector3{here.x - place.x, 0, here.z - place.z});
        const Vector3 side = Cross3(away, kWorldUp);
        if (triesAway && IsFree(here, away, step, room, outGoal))
        {
            return true;
        }
        Vector3 goals[2];
        const bool isFree[2] = {IsFree(here, side, step, room, goals[0]), IsFree(here, -side, step, room, goals[1])};
        if (!isFree[0] && !isFree[1])
        {
            return false;
        }
        // Prefers the side from which the character can still see the place, to go on shooting.
        const bool isHidden[2] = {IsHidden(goals[0], place), IsHidden(goals[1], place)};
        const bool isEqual = isHidden[0] == isHidden[1];
        const u32 better = isEqual ? u32(RandomIntInRange(0, 1)) : isHidden[0];
        outGoal = goals[isFree[0] && isFree[1] ? better : isFree[1]];
        return true;
    }

    bool IsFree(const Vector3 &here, const Vector3 &direction, f32 step, f32 room, Vector3 &outGoal)
    {
        constexpr f32 kChest = 1, kRadius = 0.5f, kOffGraph = 0.5f, kRounding = 0.01f; // metres
        SweepQuery query;
        query.mStart = here + kWorldUp * kChest;
        query.mDelta = direction * std::max(room, step);
        query.mShape = MakeUniformOrientedBox(kRadius);
        query.mShapeKind = BodyShapeKind::Sphere;
        if (Length3(SweepPhysicsWorld(query).mTravel) < step - kRounding)
        {
            return false;
        }
        const Vector3 wanted = here + direction * step;
        outGoal = wanted;
        if (IsCrowded(wanted))
        {
            return false;
        }
        return ClampToNavNode(outGoal, GetController().GetHostRecord()) &&
               std::hypot(outGoal.x - wanted.x, outGoal.z - wanted.z) < kOffGraph;
    }

    bool IsCrowded(const Vector3 &goal)
    {
        constexpr f32 kApart = 1.5f; // metres
        const EntityId self = GetController().GetHost().GetEntityId();
        bool isCrowded = false;
        for (const Actor *other : GetActors())
        {
            isCrowded |=
                other->GetId() != self && other->GetHealth() > 0 && Length3(other->GetPosition() - goal) < kApart;
        }
        return isCrowded;
    }

    static bool IsHidden(const Vector3 &goal, const Vector3 &from)
    {
        const Vector3 start = goal + kWorldUp;
        RayQuery query{.mStart = start, .mDirection = from + kWorldUp - start};
        query.mLength = NormaliseVector3(query.mDirection);
        RayHit hit;
        return RayTestStaticWorld(query, hit);
    }
};
}

const NodeType kFollowObjectPlainNodeType{
    102, MakeNode<FollowObjectAction>, MakeTask<KeepDistanceTask>(), MakeTask<KeepDistanceTask>()};
const NodeType kSideStepNodeType{1030, MakeNode<SideStepAction>, MakeTask<SideStepTask>()};
}
