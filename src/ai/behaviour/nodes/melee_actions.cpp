// 1036 strikes at the present target for as long as it is near. The blow itself is a move; it hurts whoever is there
// when its clip says so.

#include "ai/behaviour/node_types.h"
#include "ai/control/ai_controller.h"
#include "ai/tasks/game_support.h"
#include "ai/tasks/task_families.h"
#include "animation/animation_tree.h"
#include "animation/clip_tags.h"
#include "core/maths/random.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/moves/framework/game_move.h"
#include "game/moves/framework/move_requests.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprint_queries.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
static constexpr f32 kReachSquared = 6; // metres
static constexpr NameHash kBlowDamage = 0xDBA61B9B;
static constexpr NameHash kLastStandBlowDamage = 0x87EA9B32;
static constexpr NameHash kDamageAmount = 0xF6934229;

// Lists of clips, by the kind of character.
static constexpr NameHash kBlowCategory = 0x29B7D08B;
static constexpr NameHash kBlowClips = 0x4A1375F3;
static constexpr NameHash kArmedBlowClips = 0x47504D47;
static constexpr NameHash kLastStandBlowClips = 0x4BF8B519;
static constexpr NameHash kClipCount = 0xF1193BC4;
static constexpr NameHash kClipList = 0xD6354823;

namespace
{
using MeleeAttackAction = NodeWithFields<ActionNode, 1036, 1>;

NameHash FindBlowClips(CharacterType type)
{
    constexpr auto kShooter = CharacterType(1);
    return type == CharacterType::LastStand                 ? kLastStandBlowClips
           : type == kShooter || type == CharacterType::Big ? kArmedBlowClips
                                                            : kBlowClips;
}

/// 0 without data.
NameHash DrawBlowClip(CharacterType type)
{
    const Blueprint *clips = FindBlueprint(kBlowCategory, FindBlowClips(type));
    const i32 count = GetBlueprintInteger(clips, kClipCount, 0);
    const u32 drawn = count > 0 ? u32(RandomIntInRange(1, count)) : 0;
    return drawn ? GetBlueprintInt(clips, GetIndexedAttributeName(kClipList, drawn, 1), 0) : 0;
}

class MeleeAttackTask final : public TaskWithState<ActionTask, 1036, 1>
{
public:
    using TaskWithState::TaskWithState;

    bool Start() override
    {
        StartTask(*this);
        mHasHit = false;
        const Actor *actor = GetControlledActor(GetController());
        const PhysicalObject *target = FindTarget();
        if (actor && !IsBusy(*actor) && target && IsNear(*target))
        {
            return true;
        }
        EndTask(*this, false);
        return false;
    }

    void Think(f32) override
    {
        Actor *actor = GetControlledActor(GetController());
        if (HasFlag(Done))
        {
            return;
        }
        if (!actor || IsBusy(*actor))
        {
            EndTask(*this, actor != nullptr);
            return;
        }
        PhysicalObject *target = FindTarget();
        if (IsStriking(*actor))
        {
            HitTarget(*actor, target);
            return;
        }
        mHasHit = false;
        if (!target || !IsNear(*target))
        {
            SetTaskDone(*this);
            return;
        }
        Strike(*actor, *target);
    }

    void Stop() override
    {
        const Actor *actor = GetControlledActor(GetController());
        if (actor && IsStriking(*actor))
        {
            RequestMoveEnd(actor->GetId());
        }
        ActionTask::Stop();
    }

private:
    static bool IsBusy(const Actor &actor) { return actor.mFlags.mIsTaken || actor.IsDown(); }

    /// Who still lives.
    PhysicalObject *FindTarget()
    {
        PhysicalObject *target = FindPhysicalObject(GetController().GetCurrentTargetId());
        return target && target->GetHealth() > 0 ? target : nullptr;
    }

    bool IsNear(const PhysicalObject &target)
    {
        const Vector3 way = target.GetPosition() - GetController().GetHostPosition();
        return Dot3(way, way) < kReachSquared;
    }

    static bool IsStriking(const Actor &actor)
    {
        const ActorClient *client = actor.FindClient();
        const MoveManager *moves = client ? client->GetMoveManager() : nullptr;
        const Move *move = moves ? moves->GetCurrentMove() : nullptr;
        return move && move->GetId() == MoveId::kMeleeAttack;
    }

    void Strike(const Actor &actor, const PhysicalObject &target)
    {
        MeleeMoveRequest request;
        request.mMove = MoveId::kMeleeAttack;
        request.mTarget = target.GetId();
        request.mCharacterType = i32(actor.GetCharacterType());
        request.mClip = DrawBlowClip(actor.GetCharacterType());
        if (request.mClip == 0 || !RequestMove(actor.GetId(), request))
        {
            EndTask(*this, false);
        }
    }

    /// Once for each blow, though its clip strikes for several frames.
    void HitTarget(const Actor &actor, const PhysicalObject *target)
    {
        const ActorClient *client = actor.FindClient();
        const ModelInstance *model = client ? client->GetModel() : nullptr;
        if (mHasHit || !target || !IsNear(*target) || !model ||
            !(model->GetAnimationTree().mActiveTags & ClipTag::Strikes))
        {
            return;
        }
        mHasHit = true;
        constexpr f32 kInFront = 0.1f; // metres, of the body that is hit
        constexpr i32 kFirstBone = 1, kLastBone = 10;
        const bool isLastStand = actor.GetCharacterType() == CharacterType::LastStand;
        const NameHash type = isLastStand ? kLastStandBlowDamage : kBlowDamage;
        const f32 amount = GetBlueprintFloat(FindBlueprint(kDamageTypeCategory, type), kDamageAmount, 1);
        DamageEvent event = MakeDamageEvent(type, target->GetId(), amount, actor.GetId());
        Vector3 point = target->GetPosition();
        GetTargetPoint(target->GetId(), point);
        event.mDirection = Normalised(point - actor.GetAimPoint());
        event.mNormal = -event.mDirection;
        event.mPosition = point + event.mNormal * kInFront;
        event.mBone = target->IsKindOf(kActorClass) ? RandomIntInRange(kFirstBone, kLastBone) : -1;
        SendDamageEvent(event);
    }

    bool mHasHit = false;
};
}

const NodeType kMeleeAttackNodeType{1036, MakeNode<MeleeAttackAction>, MakeTask<MeleeAttackTask>()};
}
