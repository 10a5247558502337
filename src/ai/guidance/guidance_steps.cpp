// Actions of agents at guidance entities (GuidanceStepType).

#include "ai/behaviour/node_types.h"
#include "ai/guidance/guidance_task.h"
#include "ai/tasks/game_support.h"
#include "ai/tasks/path_task.h"
#include "animation/animation_template.h"
#include "core/maths/random.h"
#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/event_links.h"
#include "physics/collision/ray_cast.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
GuidanceTask *StateMachineTask::FindGuidance()
{
    return static_cast<GuidanceTask *>(FindParentTaskOfType(*this, GuidanceTask::kType));
}

namespace
{
constexpr Vector3 kNowhere = {1e30f, 1e30f, 1e30f};
constexpr HostRequest kRequest = {false, 2};

f32 GetAnimationLength(const AiController &controller, i32 animTemplate)
{
    const AnimTemplate *found = FindAnimationTemplate(u32(animTemplate));
    return found ? GetTemplateDuration(*found, controller.GetHost().GetTags()) : 0;
}

/// A step that decides itself when it is over.
class GuidanceStep : public StateMachineTask
{
public:
    using StateMachineTask::StateMachineTask;

    f32 GetCarriedTime() const override { return mCarriedTime; }
    TaskStatus GetStatus() override { return TaskStatus::MustRun; }

protected:
    /// Returns the node or attractor that the agent is at or called to. Null if it is gone.
    const GuidanceNode *FindNode()
    {
        const GuidanceTask *guidance = FindGuidance();
        return guidance ? GetGuidanceNodes().FindClassInstance(guidance->GetCurrentEntity()) : nullptr;
    }
    void Play(i32 animTemplate, bool flag, const Vector3 &point = kNowhere, const Quaternion &rotation = {})
    {
        if (animTemplate != -1)
        {
            GetController().RequestAiAnimation(animTemplate, flag, point, rotation);
            mAnimationEnd = gFrameTimer.mScaledTime + GetAnimationLength(GetController(), animTemplate);
        }
    }
    void EndAnimation()
    {
        if (mAnimationEnd >= 0)
        {
            GetController().RequestAiAnimation(-1, false, kNowhere, {});
            mAnimationEnd = -1;
        }
    }
    bool IsAnimationOver() const { return gFrameTimer.mScaledTime >= mAnimationEnd; }
    /// Stores 0 for an animation that is over but hasn't been ended yet.
    void TransferAnimation(RecordFields &state) const
    {
        const f32 left = state.Value(mAnimationEnd >= 0 ? std::max(mAnimationEnd - gFrameTimer.mScaledTime, 0.0f) : -1);
        state.Set(mAnimationEnd, left >= 0 ? gFrameTimer.mScaledTime + left : -1);
    }
    void Face(const Matrix3 &orientation)
    {
        GetController().RequestOrientation(orientation, kRequest);
        GetController().RequestAimDirection(orientation.GetForward(), kRequest);
    }
    /// Moves on as its animation does, or at the given velocity if that doesn't move it.
    void KeepMoving(const Vector3 &otherwise)
    {
        AiController &agent = GetController();
        Vector3 velocity;
        const bool isMoved = agent.GetHost().GetAnimDisplacement(velocity) && Dot3(velocity, velocity) > 0;
        const Vector3 way = isMoved ? ToWorld(agent.GetHostOrientation(), velocity) : otherwise;
        if (Dot3(way, way) > 0)
        {
            agent.RequestVelocity(way, kRequest);
        }
    }
    static bool WantsToKeepMoving(const EntityMessage &message)
    {
        const auto *order = message.GetPayload<FlagPayload>();
        return order && order->mValue;
    }
    bool FailStep()
    {
        SetFailed(true);
        SetTaskDone(*this);
        return false;
    }
    void NotifyLike(const BehaviourNode &node)
    {
        mFlags = node.mNotifies ? mFlags | NotifyOnDone : mFlags & ~NotifyOnDone;
    }

    f32 mCarriedTime = 0;

private:
    f32 mAnimationEnd = -1; // game time; below 0: none
};

// At a node

class NodeWaitTask final : public TaskWithState<GuidanceStep, u32(GuidanceStepType::ActAtNode)>
{
public:
    using TaskWithState::TaskWithState;

    void TransferState(RecordFields &state) const override
    {
        state(mIsActing, mActs, mAnimation, mWait, mTime, mNext);
        TransferAnimation(state);
    }

    void BindDefinition(const BehaviourNode *node) override
    {
        if (!node || node->mClassId != kStateMachineNodeA)
        {
            return;
        }
        const auto &step = static_cast<const StateMachineNodeA &>(*node);
        mActs = step.mActs;
        mAnimation = i32(step.mAnimation);
        mWait = step.mWait;
        mTime = step.mLeastWait + (step.mMostWait - step.mLeastWait) * RandomUnitFloat(GetThreadRandom());
        NotifyLike(*node);
    }

    bool Start() override
    {
        StartTask(*this);
        const GuidanceNode *node = FindNode();
        if (!node)
        {
            return FailStep();
        }
        mIsActing = mActs;
        if (!mActs)
        {
            SetTaskDone(*this);
            return true;
        }
        GetController().GetHost().SetBodyEnabled(node->KeepsOthersApart());
        Play(mAnimation, true);
        PrepareNext(*node);
        return true;
    }

    /// Restores after loading whether others can pass, as the body's own record doesn't store it.
    void OnFrame() override
    {
        if (const GuidanceNode *node = mIsActing ? FindNode() : nullptr)
        {
            GetController().GetHost().SetBodyEnabled(node->KeepsOthersApart());
        }
    }

    void Stop() override
    {
        EndAnimation();
        mIsActing = false;
        StateMachineTask::Stop();
    }

    void Think(f32 step) override
    {
        mCarriedTime = step;
        if (!mIsActing || HasFlag(Done))
        {
            return;
        }
        const GuidanceNode *node = FindNode();
        if (!node)
        {
            FailStep();
            return;
        }
        GetController().RequestVelocity({}, kRequest);
        Face(MatrixFromQuaternion(node->GetRotation()));
        if (IsWaitOver(*node, step))
        {
            Finish();
        }
        mCarriedTime = 0;
    }

    bool HandleMessage(const EntityMessage &message) override
    {
        if (message.mId == MessageId::StartTimedMode)
        {
            const auto *mode = message.GetPayload<WordPayload>();
            mAnimation = mode ? i32(mode->mValue) : mAnimation;
            Play(mAnimation, true);
            return true;
        }
        if (message.mId == MessageId::FinishGuidance)
        {
            if (!HasFlag(Done) && WantsToKeepMoving(message))
            {
                KeepMoving({});
            }
            Finish();
            return true;
        }
        return false;
    }

    bool HasNextSpline() const override { return mWait == NodeWait::ForWay; }
    EntityId GetNextSpline() const override { return mNext; }

private:
    void Finish()
    {
        EndAnimation();
        mIsActing = false;
        SetTaskDone(*this);
    }

    static bool HasLink(const GuidanceNode &node, EntityId spline)
    {
        for (u32 i = 0; i < node.GetNodeLinks().mCount; ++i)
        {
            if (node.GetNodeLinks().mData[i] == spline)
            {
                return true;
            }
        }
        return false;
    }

    /// Chooses the spline that it was told to take next.
    void PrepareNext(const GuidanceNode &node)
    {
        mNext = kNoEntity;
        GuidanceTask *guidance = mWait == NodeWait::ForWay ? FindGuidance() : nullptr;
        if (!guidance)
        {
            return;
        }
        DynamicArray<EntityId> &route = guidance->GetPlannedRoute();
        if (!route.IsEmpty() && HasLink(node, route[0]))
        {
            mNext = route[0];
            route.RemoveArrayElements(0);
            return;
        }
        route.TruncateArray(0);
        for (const EntityId spline : guidance->GetPreferredSplines())
        {
            mNext = mNext == kNoEntity && HasLink(node, spline) ? spline : mNext;
        }
    }

    static const GuidanceNode *FindGoal(EntityId spline)
    {
        const GuidanceSpline *way = GetGuidanceSplines().FindClassInstance(spline);
        return way ? GetGuidanceNodes().FindClassInstance(way->mEndNode) : nullptr;
    }

    bool IsWaitOver(const GuidanceNode &node, f32 step)
    {
        switch (mWait)
        {
        case NodeWait::ForOrder:
            return false;
        case NodeWait::ForTime:
            mTime -= step;
            return mTime <= 0;
        case NodeWait::ForAnimation:
            return IsAnimationOver();
        case NodeWait::ForWay:
            break;
        default:
            return true;
        }
        if (mNext != kNoEntity)
        {
            const GuidanceNode *goal = FindGoal(mNext);
            if (!goal)
            {
                SetFailed(true);
                mNext = kNoEntity;
                return true;
            }
            return goal->IsUsable();
        }
        DynamicArray<EntityId> open;
        for (u32 i = 0; i < node.GetNodeLinks().mCount; ++i)
        {
            const EntityId spline = node.GetNodeLinks().mData[i];
            const GuidanceNode *goal = FindGoal(spline);
            if (goal && goal->IsUsable() && GetGuidanceSplines().FindClassInstance(spline)->IsUsable())
            {
                open.GrowAndAppend(spline);
            }
        }
        if (open.IsEmpty())
        {
            return false;
        }
        mNext = open[u32(RandomIntInRange(GetThreadRandom(), 0, i32(open.GetCount()) - 1))];
        return true;
    }

    bool mIsActing = false;
    bool mActs = false;
    i32 mAnimation = -1;
    NodeWait mWait = NodeWait::ForOrder;
    f32 mTime = 0; // seconds
    EntityId mNext = kNoEntity;
};

// Walks to a node. Teleports agents that can't get there.

class WalkToNodeStep : public GuidanceStep
{
public:
    using GuidanceStep::GuidanceStep;

protected:
    /// Restarts the walk. Always succeeds, as UpdateWalk deals with failures.
    bool WalkTo(const GuidanceNode &node)
    {
        mHasGoal = true;
        mGoal = node.mPosition;
        if (mScatter > 0)
        {
            const f32 angle = RandomUnitFloat(GetThreadRandom()) * 2 * kPi;
            const f32 distance = RandomUnitFloat(GetThreadRandom()) * mScatter;
            mGoal += Vector3{std::sin(angle), 0, std::cos(angle)} * distance;
        }
        mGoal = mScatter > 0 || node.IsAboveGround() ? FindGroundBelow(mGoal) : mGoal;
        mOrientation = MatrixFromQuaternion(node.GetRotation());
        RemoveChildTaskOfType(*this, FollowPathTask::kType);
        FollowPathTask *walk = AddPathTask(*this);
        if (walk && node.GetArrivalRadius() > 0)
        {
            walk->SetArrivalRadius(node.GetArrivalRadius());
        }
        if (walk && walk->PlanPathToPose(mGoal, mOrientation))
        {
            walk->StartFollowing();
        }
        else
        {
            RemoveChildTaskOfType(*this, FollowPathTask::kType);
        }
        return true;
    }

    /// Returns true on arrival.
    bool UpdateWalk(const GuidanceNode &node)
    {
        if (!mHasGoal)
        {
            WalkTo(node);
            return false;
        }
        FollowPathTask *walk = FindPathTask(*this);
        if (walk && !walk->HasFlag(Done) && !walk->HasFlag(Failed))
        {
            UpdateGait(*walk);
            return false;
        }
        if (walk && !walk->HasFlag(Failed))
        {
            return true;
        }
        if (mAttempts > 1)
        {
            --mAttempts;
            WalkTo(node);
            return false;
        }
        if (walk && IsWatched(GetController().GetHostPosition()))
        {
            WalkTo(node);
            return false;
        }
        if (!IsSomebodyNear(GetController(), mGoal)) // else it waits beside that character
        {
            GetController().SetHostTransform(mGoal, mOrientation, true);
        }
        return true;
    }

    f32 mScatter = 0; // metres
    u32 mAttempts = 1;

private:
    bool mHasGoal = false; // loaded tasks restart their walk
    Vector3 mGoal;
    Matrix3 mOrientation;
};

// Along a spline

class SplineTravelTask final : public TaskWithState<WalkToNodeStep, u32(GuidanceStepType::TravelAlongSpline), 10>
{
public:
    using TaskWithState::TaskWithState;

    void TransferState(RecordFields &state) const override
    {
        state(mAnimation, mTravel, mScatter, mAttempts, mElapsed, mDuration, mDistance, mNextMarker, mKeepsMoving);
        state(mOffset.x, mOffset.y, mOffset.z);
        TransferAnimation(state);
    }

    void BindDefinition(const BehaviourNode *node) override
    {
        if (!node || node->mClassId != kStateMachineNodeB)
        {
            return;
        }
        const auto &step = static_cast<const StateMachineNodeB &>(*node);
        mAnimation = i32(step.mAnimation);
        mTravel = step.mTravel;
        mScatter = step.mIsScatterEnabled ? step.mScatter : 0;
        mKeepsMoving = step.mKeepsMoving;
        mAttempts = step.mAttempts;
        NotifyLike(*node);
    }

    bool Start() override
    {
        StartTask(*this);
        const GuidanceSpline *spline = FindSpline();
        const GuidanceNode *goal = FindGoal();
        const GuidanceNode *start = spline ? GetGuidanceNodes().FindClassInstance(spline->mStartNode) : nullptr;
        if (!goal || mTravel > SplineTravel::OnFoot || (mTravel != SplineTravel::OnFoot && !start))
        {
            return FailStep();
        }
        GetController().GetHost().SetBodyEnabled(spline->mGuideFlags & GuidanceSpline::KeepsOthersApart);
        mElapsed = mDistance = 0;
        mNextMarker = 0;
        mKeepsMoving &= mTravel != SplineTravel::OnFoot && goal->GetComing() <= 1 && !HoldsWhoComes(*goal);
        if (mTravel == SplineTravel::OnFoot)
        {
            return WalkTo(*goal);
        }
        const bool isTimed = mTravel == SplineTravel::WithAnimation;
        Play(mAnimation, isTimed, isTimed ? goal->mPosition : kNowhere, isTimed ? goal->GetRotation() : Quaternion());
        mOffset = GetController().GetHostPosition() - start->mPosition;
        mDuration = isTimed ? GetAnimationLength(GetController(), mAnimation) : 0;
        return !isTimed || (mDuration > 0 && mDuration < 1e30f) || FailStep();
    }

    /// Restores after loading whether others can pass, as the body's own record doesn't store it.
    void OnFrame() override
    {
        if (const GuidanceSpline *spline = HasFlag(Running) ? FindSpline() : nullptr)
        {
            GetController().GetHost().SetBodyEnabled(spline->mGuideFlags & GuidanceSpline::KeepsOthersApart);
        }
    }

    void Stop() override
    {
        Leave();
        StateMachineTask::Stop();
    }

    void Think(f32 step) override
    {
        mCarriedTime = step;
        if (HasFlag(Done) || HasFlag(Failed))
        {
            return;
        }
        const GuidanceNode *goal = FindGoal();
        if (!goal)
        {
            Leave();
            FailStep();
            return;
        }
        mElapsed += step;
        if (mTravel == SplineTravel::OnFoot)
        {
            mCarriedTime = 0;
            if (UpdateWalk(*goal))
            {
                Finish();
            }
        }
        else if (step > 0)
        {
            mCarriedTime = Move(*FindSpline(), step);
        }
    }

    bool HandleMessage(const EntityMessage &message) override
    {
        if (message.mId == MessageId::StartTimedMode)
        {
            const auto *mode = message.GetPayload<WordPayload>();
            if (mode && (mTravel == SplineTravel::AtOwnSpeed || mTravel == SplineTravel::BySpline))
            {
                Play(i32(mode->mValue), false);
            }
            return true;
        }
        if (message.mId == MessageId::FinishGuidance)
        {
            if (!HasFlag(Done) && mTravel != SplineTravel::OnFoot && WantsToKeepMoving(message))
            {
                KeepMoving({});
            }
            Finish();
            return true;
        }
        return false;
    }

private:
    /// Agents stop at a node unless it has nothing for them to do.
    static bool HoldsWhoComes(const GuidanceNode &goal)
    {
        const BehaviourNode *root = goal.mTree.FindRoot();
        return root && (root->mClassId != kStateMachineNodeA || static_cast<const StateMachineNodeA *>(root)->mActs);
    }

    const GuidanceSpline *FindSpline()
    {
        const GuidanceTask *guidance = FindGuidance();
        return guidance ? GetGuidanceSplines().FindClassInstance(guidance->GetCurrentEntity()) : nullptr;
    }
    const GuidanceNode *FindGoal()
    {
        const GuidanceSpline *spline = FindSpline();
        return spline ? GetGuidanceNodes().FindClassInstance(spline->mEndNode) : nullptr;
    }

    /// Gets the speed of its animation, or else of its body. Returns false if neither moves.
    bool GetOwnSpeed(f32 &outSpeed)
    {
        Vector3 velocity;
        const bool isMoved = GetController().GetHost().GetAnimDisplacement(velocity);
        outSpeed = Length3(isMoved ? velocity : GetController().GetHostVelocity());
        return isMoved || outSpeed > 0;
    }

    /// Fires the markers that the agent has passed. The rest fire when it leaves the spline.
    void FireMarkers(const GuidanceSpline &spline, f32 fraction)
    {
        const EntityId self = GetController().GetHost().GetEntityId();
        while (mNextMarker < spline.mMarkers.GetCount() &&
               __builtin_bit_cast(f32, spline.mMarkers[mNextMarker].mPlace) <= fraction)
        {
            FireLinkSetByIndex(spline.mMarkers[mNextMarker++].mLinkSet, self);
        }
    }

    void Leave()
    {
        if (const GuidanceSpline *spline = HasFlag(Done) ? nullptr : FindSpline())
        {
            FireMarkers(*spline, 1e30f);
        }
        RemoveChildTaskOfType(*this, FollowPathTask::kType);
        EndAnimation();
    }

    void Finish()
    {
        Leave();
        SetTaskDone(*this);
    }

    /// Returns the part of the step that is left over at the spline's end.
    f32 Move(const GuidanceSpline &spline, f32 step)
    {
        AiController &agent = GetController();
        const f32 length = spline.mSpline.GetLength();
        const f32 fraction = length > 0 ? mDistance / length : 1;
        constexpr f32 kPatience = 0.25f, kSettles = 1; // seconds
        f32 speed = 0;
        if (mTravel == SplineTravel::AtOwnSpeed)
        {
            if (!GetOwnSpeed(speed) && mElapsed > kPatience)
            {
                Leave();
                FailStep();
                return 0;
            }
        }
        else
        {
            speed =
                mTravel == SplineTravel::BySpline ? EvaluateSampledCurve(spline.mSpeed, fraction) : length / mDuration;
        }
        const f32 aim = mDistance + speed * step;
        Vector3 point;
        Quaternion rotation;
        const f32 reached = GetSplinePlacement(spline.mSpline, aim, point, rotation);
        const Vector3 tangent = GetSplineTangent(spline.mSpline, reached);
        if (mTravel != SplineTravel::WithAnimation)
        {
            point = mElapsed < kSettles ? point + mOffset * (kSettles - mElapsed) : point;
            point = spline.mGuideFlags & GuidanceSpline::FollowsGround ? FindGroundBelow(point) : point;
            if (!agent.MoveHostTo(point, spline.mGuideFlags & GuidanceSpline::MovesByForce))
            {
                return 0;
            }
            const bool isTurned = spline.mGuideFlags & GuidanceSpline::TurnsAlongRotations;
            if (isTurned || Length3(tangent) > 1e-3f)
            {
                Face(isTurned ? MatrixFromQuaternion(rotation) : MatrixFromDirection(Normalised(tangent)));
            }
        }
        mDistance = reached;
        FireMarkers(spline, length > 0 ? reached / length : 1);
        const f32 left = speed > 0 ? (aim - reached) / speed : 0;
        if (reached < length || aim <= reached)
        {
            return 0;
        }
        if (mKeepsMoving)
        {
            KeepMoving(tangent);
        }
        Finish();
        return left;
    }

    i32 mAnimation = -1;
    SplineTravel mTravel = SplineTravel::AtOwnSpeed;
    bool mKeepsMoving = false;
    f32 mElapsed = 0, mDuration = 0; // seconds
    f32 mDistance = 0;               // metres
    u32 mNextMarker = 0;
    Vector3 mOffset; // from the spline, where it joined
};

// Approach to an attractor

class AttractorApproachTask final : public TaskWithState<WalkToNodeStep, u32(GuidanceStepType::WalkToAttractor), 5>
{
public:
    using TaskWithState::TaskWithState;

    void TransferState(RecordFields &state) const override { state(mScatter, mAttempts); }
    f32 GetCarriedTime() const override { return 0; }
    TaskStatus GetStatus() override { return TaskStatus::Holds; }

    void BindDefinition(const BehaviourNode *node) override
    {
        if (node && node->mClassId == kStateMachineNodeC)
        {
            const auto &step = static_cast<const StateMachineNodeC &>(*node);
            mScatter = step.mIsScatterEnabled ? step.mScatter : 0;
            mAttempts = step.mAttempts;
            NotifyLike(*node);
        }
    }

    bool Start() override
    {
        StartTask(*this);
        const GuidanceNode *attractor = FindNode();
        return attractor ? WalkTo(*attractor) : FailStep();
    }

    void Think(f32) override
    {
        const GuidanceNode *attractor = FindNode();
        if (HasFlag(Done) || HasFlag(Failed))
        {
            return;
        }
        if (!attractor)
        {
            FailStep();
        }
        else if (UpdateWalk(*attractor))
        {
            RemoveChildTaskOfType(*this, FollowPathTask::kType);
            SetTaskDone(*this);
        }
    }
};
}

const NodeType kNodeWaitTaskType{7, nullptr, MakeTask<NodeWaitTask>(), MakeTask<NodeWaitTask>()};
const NodeType kSplineTravelTaskType{8, nullptr, MakeTask<SplineTravelTask>(), MakeTask<SplineTravelTask>()};
const NodeType kAttractorApproachTaskType{
    9, nullptr, MakeTask<AttractorApproachTask>(), MakeTask<AttractorApproachTask>()};
}
