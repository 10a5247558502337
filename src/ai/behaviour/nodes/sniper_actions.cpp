// Shooting from sniper points: 1025 assigns one to a character, 1026 clears it, 1027 watches from there, 1028 shoots
// from there and moves to another point when he has been noticed. 3004 reserves a point.

#include "ai/behaviour/node_types.h"
#include "ai/characters/character_controller.h"
#include "ai/tasks/game_support.h"
#include "ai/tasks/one_step_task.h"
#include "ai/tasks/walk_task.h"
#include "core/maths/matrix.h"
#include "core/maths/random.h"
#include "entity/core/class_instance_table.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/characters/reference_points.h"
#include "game/objects/sniper_point.h"

#include <cmath>

namespace Kovra
{
static constexpr u32 kAttackId = 1002;
static constexpr HostRequest kLook{true, 6};

namespace
{
struct SetSniperPointAction final : NodeWithFields<ActionNode, 1025, 1>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32) const override { fields(mPoint); }

    NodeParameter mPoint;
};
using ClearSniperPointAction = NodeWithFields<ActionNode, 1026, 1>;
using SniperPointAction = NodeWithFields<ActionNode, 1027, 1>;
using SniperPointFireAction = NodeWithFields<ActionNode, 1028, 1>;
using ClaimSniperPointDecorator = NodeWithFields<DecoratorNode, 3004>;

class SetSniperPointTask final : public OneStepTask<1025, 1>
{
public:
    using OneStepTask::OneStepTask;
    bool Run() override
    {
        const auto *node = GetNode<SetSniperPointAction>();
        CharacterAiController *mind = FindCharacterMind(GetController());
        return node && mind && EvaluateEntity(node->mPoint, *this, mind->mMemory.mPendingSniperPoint);
    }
};

class ClearSniperPointTask final : public OneStepTask<1026, 1>
{
public:
    using OneStepTask::OneStepTask;
    bool Run() override
    {
        CharacterAiController *mind = FindCharacterMind(GetController());
        if (mind)
        {
            mind->mMemory.mPendingSniperPoint = kNoEntity;
        }
        return mind != nullptr;
    }
};

/// Common to watching and shooting.
class SniperTask : public WalkTask
{
public:
    using WalkTask::WalkTask;

    /// Reserves the point again after loading, as points don't save it.
    void OnFrame() override
    {
        if (SniperPoint *point = HasFlag(Running) ? FindPoint() : nullptr)
        {
            point->SetInUse(true);
        }
    }

    void Stop() override
    {
        if (SniperPoint *point = FindPoint())
        {
            point->SetInUse(false);
        }
        mPoint = kNoEntity;
        WalkTask::Stop();
    }

protected:
    SniperPoint *FindPoint() const { return GetSniperPoints().FindClassInstance(mPoint); }

    /// Takes the point that the character was assigned. Returns null if there is none, or if it isn't ready.
    SniperPoint *TakeGivenPoint(CharacterAiController &mind)
    {
        mPoint = mind.mMemory.mPendingSniperPoint;
        SniperPoint *point = FindPoint();
        if (!point || !point->IsReady())
        {
            mind.mMemory.mPendingSniperPoint = mPoint = kNoEntity;
            return nullptr;
        }
        point->SetInUse(true);
        return point;
    }

    /// Ends the task and returns null if the point is gone or the character was assigned another one.
    SniperPoint *CheckPoint(CharacterAiController &mind)
    {
        SniperPoint *point = FindPoint();
        const bool isMine = mPoint == mind.mMemory.mPendingSniperPoint;
        if (isMine && point && point->IsReady())
        {
            return point;
        }
        mind.mMemory.mPendingSniperPoint = isMine ? kNoEntity : mind.mMemory.mPendingSniperPoint;
        EndTask(*this, isMine);
        return nullptr;
    }

    /// Looks in the character's direction if that is open, else in the direction of the point.
    bool TakeSector(SniperPoint &point, CharacterAiController &mind)
    {
        const Vector3 ahead = mind.GetHostOrientation().GetForward();
        FiringStance stance = GetFiringStance(mind.GetActor().GetPosture());
        Vector3 look = ahead;
        if (point.FindSectorFacing(stance, ahead) == SniperPoint::kNoSector)
        {
            look = MatrixFromQuaternion(point.GetRotation()).GetForward();
            stance = FiringStance::None;
            for (const FiringStance other : {FiringStance::Prone, FiringStance::Crouch, FiringStance::Stand})
            {
                const bool isOpen = point.FindSectorFacing(other, look) != SniperPoint::kNoSector;
                stance = stance == FiringStance::None && isOpen ? other : stance;
            }
        }
        if (stance == FiringStance::None)
        {
            return false;
        }
        Look(mind, look);
        TakeStance(mind, stance);
        return true;
    }

    void TakeStance(CharacterAiController &mind, FiringStance stance)
    {
        if (stance != FiringStance::None && GetFiringStance(mind.GetActor().GetPosture()) != stance)
        {
            mind.GetActor().SetActorConditionState(GetFiringPosture(stance));
        }
    }

    void Look(CharacterAiController &mind, const Vector3 &direction)
    {
        mind.RequestAimAt(mind.GetActor().GetAimPoint() + direction, kLook);
    }

    /// Looks elsewhere from time to time. Returns false if there is nothing to see.
    bool LookAround(SniperPoint &point, CharacterAiController &mind, f32 step)
    {
        mLookTime -= step;
        if (mLookTime >= 0)
        {
            return true;
        }
        mLookTime = RandomFloatInRange(5, 9);
        const FiringStance stance = GetFiringStance(mind.GetActor().GetPosture());
        Vector3 direction;
        const u32 sector = point.ChooseSector(stance, mind.GetHostAimDirection());
        const bool isOpen = point.PickSectorDirection(stance, sector, direction);
        if (isOpen)
        {
            Look(mind, direction);
        }
        return isOpen;
    }

    EntityId mPoint = kNoEntity;
    f32 mLookTime = 0; // seconds
};

class WatchFromPointTask final : public TaskWithState<SniperTask, 1027, 1>
{
public:
    using TaskWithState::TaskWithState;
    void TransferState(RecordFields &state) const override { state(mPoint); }

    bool Start() override
    {
        StartTask(*this);
        CharacterAiController *mind = FindCharacterMind(GetController());
        SniperPoint *point = mind ? TakeGivenPoint(*mind) : nullptr;
        const bool canWatch = point && TakeSector(*point, *mind);
        mLookTime = RandomFloatInRange(5, 9);
        if (!canWatch)
        {
            EndTask(*this, false);
            return false;
        }
        mind->GetActor().mFlags.mAimsThroughSight = true; // the scope's glint may betray him
        return true;
    }

    void Stop() override
    {
        if (Actor *actor = GetControlledActor(GetController()))
        {
            actor->mFlags.mAimsThroughSight = false;
        }
        SniperTask::Stop();
    }

    void Think(f32 step) override
    {
        CharacterAiController *mind = FindCharacterMind(GetController());
        SniperPoint *point = mind && !HasFlag(Done) ? CheckPoint(*mind) : nullptr;
        if (point && !LookAround(*point, *mind, step))
        {
            EndTask(*this, false);
        }
    }
};

class FireFromPointTask final : public TaskWithState<SniperTask, 1028, 1>
{
public:
    using TaskWithState::TaskWithState;
    void TransferState(RecordFields &state) const override { state(mPoint, mIsMoving); }

    bool Start() override
    {
        StartTask(*this);
        CharacterAiController *mind = FindCharacterMind(GetController());
        SniperPoint *point = mind ? TakeGivenPoint(*mind) : nullptr;
        const bool canFire = point && TakePosition(*point, *mind);
        mIsMoving = false;
        mMoveRest = mStanceRest = mHoldTime = mFireRest = 0;
        if (!canFire)
        {
            EndTask(*this, false);
        }
        return canFire;
    }

    /// Settles in again after loading. If he was moving to another point, Move restarts the walk.
    void OnFrame() override
    {
        SniperTask::OnFrame();
        CharacterAiController *mind = HasFlag(Running) && !mIsMoving ? FindCharacterMind(GetController()) : nullptr;
        if (mind)
        {
            SettleIn(*mind);
        }
    }

    void Think(f32 step) override
    {
        CharacterAiController *mind = FindCharacterMind(GetController());
        SniperPoint *point = mind && !HasFlag(Done) && step > 0 ? CheckPoint(*mind) : nullptr;
        if (!point)
        {
            return;
        }
        if (mIsMoving)
        {
            Move(*point, *mind);
            return;
        }
        mMoveRest -= step;
        mStanceRest -= step;
        mHoldTime = mind->GetCurrentTargetId() == mEngaged ? mHoldTime - step : 0;
        mFireRest -= step;
        NoteHits(*mind);
        const EntityId target = mEngaged = ChooseTarget(*point, *mind);
        Vector3 place;
        if (mIsMoving)
        {
            return;
        }
        if (GetTargetPoint(target, place))
        {
            const Vector3 way = Normalised(place - mind->GetHostPosition(BoneName::kEyes));
            Look(*mind, way);
            Fire(*mind, way, target);
        }
        else
        {
            RemoveChildTaskOfType(*this, kAttackId);
            if (!LookAround(*point, *mind, step))
            {
                EndTask(*this, false);
                return;
            }
        }
        ChangePlace(*point, *mind);
    }

    void Stop() override
    {
        RemoveChildTaskOfType(*this, kAttackId);
        if (CharacterAiController *mind = FindCharacterMind(GetController()))
        {
            mind->mAim.mAlwaysMisses = false;
            mind->mAim.mTakesItsTime = false;
            mind->mMemory.mPendingSniperPoint = mIsMoving ? kNoEntity : mind->mMemory.mPendingSniperPoint;
        }
        mIsMoving = false;
        SniperTask::Stop();
    }

private:
    static const PhysicalObject *FindLivingTarget(const CharacterAiController &mind)
    {
        const PhysicalObject *target = FindPhysicalObject(mind.GetCurrentTargetId());
        return target && target->GetHealth() > 0 ? target : nullptr;
    }

    bool TakePosition(SniperPoint &point, CharacterAiController &mind)
    {
        const EntityId self = mind.GetActor().GetId();
        const PhysicalObject *target = FindLivingTarget(mind);
        const FiringStance stance = target ? point.FindFirePosition(*target, self) : FiringStance::None;
        TakeStance(mind, stance);
        mind.mAim.DrawShotsBeforeMove();
        SettleIn(mind);
        return stance != FiringStance::None || TakeSector(point, mind);
    }

    /// Gives him the steady aim of a hidden sniper, until somebody notices him.
    void SettleIn(CharacterAiController &mind)
    {
        mind.mAim.mTakesItsTime = true;
        mWasNoticed = false;
        mHealth = mind.GetActor().GetHealth();
        mWatched = kNoEntity;
        mLookTime = 0;
    }

    /// True if the target isn't alive but marked for shooting, and in reach from here.
    static bool IsMarkInReach(SniperPoint &point, EntityId target)
    {
        Vector3 place;
        bool isInReach = false;
        if (!FindPhysicalObject(target) && GetTargetPoint(target, place))
        {
            for (const FiringStance stance : {FiringStance::Prone, FiringStance::Crouch, FiringStance::Stand})
            {
                isInReach |= point.FindSectorTowards(stance, place) != SniperPoint::kNoSector;
            }
        }
        return isInReach;
    }

    /// Returns a target that is in view, or has only just gone out of sight.
    EntityId ChooseTarget(SniperPoint &point, CharacterAiController &mind)
    {
        constexpr f32 kJustNow = 1; // seconds
        const EntityId self = mind.GetActor().GetId();
        const PhysicalObject *target = FindLivingTarget(mind);
        if (!target)
        {
            mind.mAim.mAlwaysMisses = false;
            return IsMarkInReach(point, mind.GetCurrentTargetId()) ? mind.GetCurrentTargetId() : kNoEntity;
        }
        bool isSeen = mind.IsTargetKnown(target->GetId(), kJustNow);
        if (isSeen)
        {
            mHoldTime = mind.mAim.mHoldTime;
        }
        else
        {
            isSeen = point.FindFirePosition(*target, self) != FiringStance::None;
            SniperPoint *other = !isSeen && mMoveRest < 0 ? point.FindLinkedFirePosition(*target, self) : nullptr;
            if (other)
            {
                GoTo(point, *other, mind);
                return kNoEntity;
            }
        }
        if (isSeen)
        {
            ChooseStance(point, *target, mind);
        }
        mind.mAim.mAlwaysMisses = !isSeen;
        return isSeen || mHoldTime > 0 ? target->GetId() : kNoEntity;
    }

    /// The steeper he has to aim, the higher he rises.
    void ChooseStance(SniperPoint &point, const PhysicalObject &target, CharacterAiController &mind)
    {
        constexpr f32 kAlmostLevel = 0.990268f, kSteep = 0.642788f, kTilted = 0.981627f; // cosines
        constexpr f32 kRest = 5;                                                         // seconds
        if (mStanceRest > 0)
        {
            return;
        }
        const Vector3 way = GetEntityUpperPoint(target) - mind.GetHostPosition(BoneName::kEyes);
        const f32 level = std::hypot(way.x, way.z) / std::max(Length3(way), 0.01f);
        const auto isOpen = [&](FiringStance stance)
        { return point.FindSectorFacing(stance, way) != SniperPoint::kNoSector; };
        const FiringStance now = GetFiringStance(mind.GetActor().GetPosture());
        FiringStance wanted = now;
        if (now != FiringStance::Prone && level > kAlmostLevel && isOpen(FiringStance::Prone))
        {
            wanted = FiringStance::Prone;
        }
        else if (now == FiringStance::Stand && level >= kSteep && level <= kTilted && isOpen(FiringStance::Crouch))
        {
            wanted = FiringStance::Crouch;
        }
        else if (now == FiringStance::Crouch && level <= kSteep && isOpen(FiringStance::Stand))
        {
            wanted = FiringStance::Stand;
        }
        else if (now == FiringStance::Prone && level < kSteep)
        {
            wanted = isOpen(FiringStance::Stand) ? FiringStance::Stand : FiringStance::Crouch;
        }
        else if (now == FiringStance::Prone && level <= kTilted && (way.y < 0 || level <= mind.mAim.mSteepCosine))
        {
            wanted = isOpen(FiringStance::Crouch) ? FiringStance::Crouch : FiringStance::Stand;
        }
        mStanceRest = wanted != now ? kRest : mStanceRest;
        TakeStance(mind, wanted);
    }

    /// Fires once he looks at the target. Starts a new attack if the last one ended because of a friend in the way or a
    /// dead target.
    void Fire(CharacterAiController &mind, const Vector3 &way, EntityId target)
    {
        const BehaviourTask *attack = FindChildTaskOfType(*this, kAttackId, false);
        if (attack && attack->HasFlag(Done))
        {
            RemoveChildTaskOfType(*this, kAttackId);
            mFireRest = mind.GetBurstPause(target).x;
        }
        constexpr f32 kAligned = 0.9902f; // cosine
        const bool isAligned = Dot3(mind.GetHost().GetAimDirection(), way) > kAligned;
        if (isAligned && mFireRest <= 0 && !FindChildTaskOfType(*this, kAttackId, false))
        {
            AddChildTask(*this, kAttackId, nullptr, true);
        }
    }

    /// A player who hits him, or whom he hits, knows where he is.
    void NoteHits(const CharacterAiController &mind)
    {
        const Actor &self = mind.GetActor();
        const Actor *target = FindActor(mind.GetCurrentTargetId());
        const Actor *attacker = FindActor(self.GetLastAttacker());
        const bool isTargetHurt = target && target->GetId() == mWatched && target->GetHealth() < mWatchedHealth;
        mWasNoticed |= self.GetHealth() < mHealth && attacker && attacker->mPlayer != kNoEntity;
        mWasNoticed |= isTargetHurt && target->mPlayer != kNoEntity && target->GetLastAttacker() == self.GetId();
        mHealth = self.GetHealth();
        mWatched = target ? target->GetId() : kNoEntity;
        mWatchedHealth = target ? target->GetHealth() : 0;
    }

    /// Moves to another point after some shots, or when he has been noticed.
    void ChangePlace(SniperPoint &point, CharacterAiController &mind)
    {
        const EntityId self = mind.GetActor().GetId();
        const PhysicalObject *target = FindLivingTarget(mind);
        if (mIsMoving || !target || (!mWasNoticed && mind.mAim.mShotsBeforeMove != 0))
        {
            return;
        }
        SniperPoint *good[SniperPoint::kLinks], *nearest = nullptr;
        i32 count = 0;
        for (const EntityId id : point.mLinkedPoints)
        {
            SniperPoint *other = GetSniperPoints().FindClassInstance(id);
            if (!other || !other->IsFree())
            {
                continue;
            }
            if (other->FindFirePosition(*target, self) != FiringStance::None)
            {
                good[count++] = other;
            }
            const bool isNearer =
                !nearest || Length3(other->mPosition - point.mPosition) < Length3(nearest->mPosition - point.mPosition);
            nearest = isNearer ? other : nearest;
        }
        if (SniperPoint *next = count > 0 ? good[RandomIntInRange(0, count - 1)] : nearest)
        {
            GoTo(point, *next, mind);
        }
    }

    void GoTo(SniperPoint &from, SniperPoint &to, CharacterAiController &mind)
    {
        constexpr f32 kRest = 12; // seconds
        RemoveChildTaskOfType(*this, kAttackId);
        TakeStance(mind, FiringStance::Stand);
        mMoveRest = kRest;
        mHoldTime = 0;
        mIsMoving = true;
        from.SetInUse(false);
        to.SetInUse(true);
        mPoint = mind.mMemory.mPendingSniperPoint = to.GetId();
        mind.mMemory.mSniperPoints[1] = {to.GetId(), SniperPoint::kClass};
        if (WalkTo(to.mPosition) == Walk::Failed)
        {
            EndTask(*this, false);
        }
    }

    void Move(SniperPoint &point, CharacterAiController &mind)
    {
        const Walk before = UpdateWalk();
        const Walk walk = before == Walk::Idle ? WalkTo(point.mPosition) : before; // the walk isn't saved
        if (walk == Walk::Walking)
        {
            mind.RequestGait(SpeedClass::Sprint);
        }
        else if (walk != Walk::Planning)
        {
            StopWalking();
            mIsMoving = false;
            if (walk != Walk::Arrived || !TakePosition(point, mind))
            {
                EndTask(*this, false);
            }
        }
    }

    bool mIsMoving = false;
    f32 mMoveRest = 0, mStanceRest = 0;  // seconds before he may change them again
    EntityId mEngaged = kNoEntity;       // whom he shoots at
    f32 mHoldTime = 0;                   // seconds for which he goes on shooting at him out of sight
    f32 mFireRest = 0;                   // seconds until he shoots again after an attack ended
    bool mWasNoticed = false;            // since he came here
    EntityId mWatched = kNoEntity;       // his target
    f32 mHealth = 0, mWatchedHealth = 0; // in the last frame
};

class ClaimSniperPointTask final : public TaskWithState<DecoratorTask, 3004>
{
public:
    using TaskWithState::TaskWithState;
    void TransferState(RecordFields &state) const override { state(mClaimed); }

    bool Start() override
    {
        const CharacterAiController *mind = FindCharacterMind(GetController());
        mClaimed = mind ? mind->mMemory.mSniperPoints[0].mEntity : kNoEntity;
        if (!mFirstChild || !Claim(true))
        {
            StartTask(*this);
            EndTask(*this, false);
            return false;
        }
        return DecoratorTask::Start();
    }

    void OnFrame() override { Claim(HasFlag(Running)); }

    void Stop() override
    {
        Claim(false);
        mClaimed = kNoEntity;
        DecoratorTask::Stop();
    }

private:
    bool Claim(bool isClaimed)
    {
        Node *node = GetNodes().FindClassInstance(mClaimed);
        if (node)
        {
            node->SetInUse(isClaimed);
        }
        return node != nullptr;
    }

    EntityId mClaimed = kNoEntity;
};
}

const NodeType kSetSniperPointNodeType{1025, MakeNode<SetSniperPointAction>, MakeTask<SetSniperPointTask>()};
const NodeType kClearSniperPointNodeType{1026, MakeNode<ClearSniperPointAction>, MakeTask<ClearSniperPointTask>()};
const NodeType kSniperPointNodeType{1027, MakeNode<SniperPointAction>, MakeTask<WatchFromPointTask>()};
const NodeType kSniperPointFireNodeType{1028, MakeNode<SniperPointFireAction>, MakeTask<FireFromPointTask>()};
const NodeType kClaimSniperPointNodeType{3004, MakeNode<ClaimSniperPointDecorator>, MakeTask<ClaimSniperPointTask>()};
}
