// 1036 strikes at the current target while it is near, 1039 leaps at it from a distance. The blow itself is a move,
// which hurts the target at the moment that its clip marks.

#include "ai/behaviour/attack_names.h"
#include "ai/behaviour/node_types.h"
#include "ai/control/ai_controller.h"
#include "ai/tasks/game_support.h"
#include "ai/tasks/task_families.h"
#include "animation/animation_tree.h"
#include "animation/character/clip_names.h"
#include "animation/clip_tags.h"
#include "core/maths/matrix.h"
#include "core/maths/random.h"
#include "entity/core/entity_lists.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/reference_points.h"
#include "game/moves/framework/move_requests.h"
#include "game/moves/move_clips.h"
#include "game/objects/containers/container_entity.h"
#include "game/objects/markup_nodes.h"
#include "physics/collision/ray_cast.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprint_queries.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
static constexpr f32 kReachSquared = 6; // square metres
static constexpr NameHash kLastStandBlowDamage = 0x87EA9B32;
static constexpr NameHash kLastStandLeapDamage = 0x837025B5;
static constexpr NameHash kLastStandBlowClips = 0x4BF8B519;

namespace
{
using MeleeAttackAction = NodeWithFields<ActionNode, 1036, 1>;

/// A kind of blow.
struct Blow
{
    NameHash mMove;
    NameHash mDamage; // blueprint
    NameHash mClips;  // list
};

Blow FindPlainBlow(CharacterType type)
{
    const bool isLastStand = type == CharacterType::LastStand;
    return {MoveId::kMeleeAttack,
            isLastStand ? kLastStandBlowDamage : MeleeDamage::kBlow,
            isLastStand                                                    ? kLastStandBlowClips
            : type == CharacterType::Shooter || type == CharacterType::Big ? CommonClips::kArmedBlows
                                                                           : CommonClips::kBlows};
}

Blow FindLeap(CharacterType type, f32 reach)
{
    constexpr f32 kMedium = 4; // metres
    const NameHash damage = type == CharacterType::LastStand ? kLastStandLeapDamage : MeleeDamage::kLeap;
    return reach >= kMedium ? Blow{MoveId::kMeleeAttackMedium, damage, CommonClips::kMediumLeaps}
                            : Blow{MoveId::kMeleeAttackClose, damage, CommonClips::kCloseLeaps};
}

/// Returns 0 if there is no data.
NameHash DrawBlowClip(const Blow &blow)
{
    const Blueprint *clips = FindBlueprint(kClipSetCategory, blow.mClips);
    const i32 count = GetBlueprintInteger(clips, CommonClips::kBlowCount, 0);
    const u32 drawn = count > 0 ? u32(RandomIntInRange(1, count)) : 0;
    return drawn ? GetBlueprintInt(clips, GetIndexedAttributeName(CommonClips::kBlowList, drawn, 1), 0) : 0;
}

/// True if no wall or floor is in the way.
bool IsWayClear(const Vector3 &from, const Vector3 &to)
{
    RayQuery query{.mStart = from, .mDirection = to - from};
    query.mLength = NormaliseVector3(query.mDirection);
    RayHit hit;
    return !RayTestStaticWorld(query, hit);
}

/// Base of both attacks.
class BlowTask : public ActionTask
{
public:
    using ActionTask::ActionTask;

    void Stop() override
    {
        const Actor *actor = GetControlledActor(GetController());
        if (actor && IsStriking(*actor))
        {
            RequestMoveEnd(actor->GetId());
        }
        ActionTask::Stop();
    }

protected:
    static bool IsBusy(const Actor &actor) { return actor.mFlags.mIsTaken || actor.IsDown(); }

    /// The current target, null if it is dead. Level logic may have named an object that breaks.
    const BaseEntity *FindTarget()
    {
        const EntityId id = GetController().GetCurrentTargetId();
        const PhysicalObject *target = FindPhysicalObject(id);
        return (target && target->GetHealth() > 0) || FindContainer(id) ? FindEntity(id) : nullptr;
    }

    Vector3 GetWayTo(const BaseEntity &target)
    {
        Vector3 place;
        target.GetPosition(place);
        return place - GetController().GetHostPosition();
    }

    bool IsInReach(const Actor &actor, const BaseEntity &target)
    {
        const Vector3 way = GetWayTo(target);
        return Dot3(way, way) < kReachSquared && IsWayClear(actor.GetAimPoint(), GetEntityUpperPoint(target));
    }

    bool IsStriking(const Actor &actor) const { return IsInMove(actor.GetId(), mBlow.mMove); }

    /// Returns false if there is no clip for the blow.
    bool Strike(const Actor &actor, const BaseEntity &target, f32 reach)
    {
        MeleeMoveRequest request;
        request.mMove = mBlow.mMove;
        request.mTarget = target.GetId();
        request.mReach = reach;
        request.mCharacterType = i32(actor.GetCharacterType());
        request.mClip = DrawBlowClip(mBlow);
        mHasHit = false;
        return request.mClip != 0 && RequestMove(actor.GetId(), request);
    }

    /// Hurts the target once for each blow, though the clip marks several frames.
    void HitTarget(const Actor &actor, const BaseEntity *target)
    {
        const ActorClient *client = actor.FindClient();
        ModelInstance *model = client ? client->GetModel() : nullptr;
        if (mHasHit || !target || !model || !(CollectActiveChildFlags(model->GetAnimationTree()) & ClipTag::Strikes) ||
            !IsInReach(actor, *target))
        {
            return;
        }
        mHasHit = true;
        constexpr f32 kInFront = 0.1f; // metres in front of the target's body
        constexpr i32 kFirstBone = 1, kLastBone = 10;
        const f32 amount =
            GetBlueprintFloat(FindBlueprint(kDamageTypeCategory, mBlow.mDamage), MeleeDamage::kAmount, 1);
        DamageEvent event = MakeDamageEvent(mBlow.mDamage, target->GetId(), amount, actor.GetId());
        Vector3 point;
        GetTargetPoint(target->GetId(), point);
        event.mDirection = Normalised(point - actor.GetAimPoint());
        event.mNormal = -event.mDirection;
        event.mPosition = point + event.mNormal * kInFront;
        event.mBone = FindActor(target->GetId()) ? RandomIntInRange(kFirstBone, kLastBone) : -1;
        SendDamageEvent(event);
    }

    Blow mBlow{};

private:
    bool mHasHit = false;
};

class MeleeAttackTask final : public TaskWithState<BlowTask, 1036, 1>
{
public:
    using TaskWithState::TaskWithState;

    /// Fails if the target is out of reach, so that the tree chooses something else.
    TaskStatus GetStatus() override { return CanStrike() ? TaskStatus::MustRun : TaskStatus::Fails; }

    bool Start() override
    {
        StartTask(*this);
        if (CanStrike())
        {
            mBlow = FindPlainBlow(GetControlledActor(GetController())->GetCharacterType());
            return true;
        }
        EndTask(*this, false);
        return false;
    }

    void Think(f32) override
    {
        const Actor *actor = GetControlledActor(GetController());
        if (HasFlag(Done))
        {
            return;
        }
        if (!actor || IsBusy(*actor))
        {
            EndTask(*this, actor != nullptr);
            return;
        }
        mBlow = FindPlainBlow(actor->GetCharacterType()); // set here too, as it isn't saved
        const BaseEntity *target = FindTarget();
        if (IsStriking(*actor))
        {
            HitTarget(*actor, target);
        }
        else if (!target || !IsInReach(*actor, *target))
        {
            SetTaskDone(*this);
        }
        else if (!Strike(*actor, *target, 0))
        {
            EndTask(*this, false);
        }
    }

private:
    bool CanStrike()
    {
        const Actor *actor = GetControlledActor(GetController());
        const BaseEntity *target = FindTarget();
        return actor && !IsBusy(*actor) && target && IsInReach(*actor, *target);
    }
};

struct RangedMeleeAttackAction final : NodeWithFields<ActionNode, 1039, 2>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override { fields.If(version == 2, mDistance); }

    NodeParameter mDistance; // metres; it leaps from farther away
};

class MeleeRangeAttackTask final : public TaskWithState<BlowTask, 1039, 2>
{
public:
    using TaskWithState::TaskWithState;
    void TransferState(RecordFields &state) const override { state(mReach, mWaitTime); }

    bool Start() override
    {
        StartTask(*this);
        const auto *node = GetNode<RangedMeleeAttackAction>();
        const Actor *actor = GetControlledActor(GetController());
        const BaseEntity *target = FindTarget();
        const bool canLeap = node && EvaluateFloat(node->mDistance, *this, mReach) && actor && !IsBusy(*actor) &&
                             target && IsInLeap(*actor, *target);
        mWaitTime = kStartTime;
        if (canLeap)
        {
            mBlow = FindLeap(actor->GetCharacterType(), mReach);
            if (Strike(*actor, *target, mReach))
            {
                return true;
            }
        }
        EndTask(*this, false);
        return false;
    }

    void Think(f32 step) override
    {
        const Actor *actor = GetControlledActor(GetController());
        if (HasFlag(Done))
        {
            return;
        }
        if (!actor)
        {
            EndTask(*this, false);
            return;
        }
        mBlow = FindLeap(actor->GetCharacterType(), mReach);
        if (IsStriking(*actor))
        {
            mWaitTime = 0;
            HitTarget(*actor, FindTarget());
            return;
        }
        // The move begins a frame after the request.
        mWaitTime -= step;
        SetTaskDone(*this, mWaitTime <= 0);
    }

private:
    static constexpr f32 kStartTime = 0.2f; // seconds

    /// True if the target is on the same floor, not too near, and where the character may go.
    bool IsInLeap(const Actor &actor, const BaseEntity &target)
    {
        const Vector3 place = GetController().GetHostPosition(), way = GetWayTo(target);
        const AnchorPoint *anchor = GetAnchorPoints().FindClassInstance(actor.mAnchor);
        if (anchor && !anchor->ContainsPoint(place + way))
        {
            return false;
        }
        constexpr f32 kMostRise = 0.5f;
        constexpr Vector3 kKnee = kWorldUp * 0.6f; // it leaps over lower obstacles
        return Length3(way) > mReach && __builtin_fabsf(way.y) < kMostRise &&
               IsWayClear(place + kKnee, place + way + kKnee);
    }

    f32 mReach = 4;    // metres
    f32 mWaitTime = 0; // seconds
};
}

const NodeType kMeleeAttackNodeType{1036, MakeNode<MeleeAttackAction>, MakeTask<MeleeAttackTask>()};
const NodeType kRangedMeleeAttackNodeType{1039, MakeNode<RangedMeleeAttackAction>, MakeTask<MeleeRangeAttackTask>()};
}
