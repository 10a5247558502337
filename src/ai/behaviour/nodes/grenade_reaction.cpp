// 1031 gets away from grenades that it notices, whatever else its agent does: it stands last among what runs at the same
// time, so that its wishes count.

#include "ai/behaviour/node_types.h"
#include "ai/characters/character_controller.h"
#include "ai/perception/character_brain.h"
#include "ai/perception/speech_events.h"
#include "ai/tasks/game_support.h"
#include "ai/tasks/walk_task.h"
#include "entity/core/class_instance_table.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/moves/framework/game_move.h"
#include "game/moves/framework/move_requests.h"
#include "game/objects/projectile.h"

namespace Kovra
{
static constexpr u32 kId = 1031;
static constexpr f32 kAlarmRange = 15; // metres
static constexpr f32 kSafeRange = 9;   // metres
static constexpr u32 kGrenadeCall = 26;

namespace
{
using GrenadeReactionAction = NodeWithFields<ActionNode, kId, 1>;

class GrenadeReactionTask final : public TaskWithState<WalkTask, kId, 2>
{
public:
    using TaskWithState::TaskWithState;
    void TransferState(NodeFields &state) override { state(mStep, mGrenade); }

    bool Start() override
    {
        StartTask(*this);
        mStep = Step::Idle;
        mGrenade = kNoEntity;
        return true;
    }

    /// From a checkpoint: grenades aren't saved.
    void OnFrame() override { mStep = Step::Idle; }

    void Think(f32 step) override
    {
        const Actor *actor = GetControlledActor(GetController());
        if (!actor || step == 0 || actor->GetPosture() == Posture::Down)
        {
            return;
        }
        const GenericProjectile *grenade = FindLive(mGrenade);
        switch (mStep)
        {
        case Step::Idle:
            NoticeGrenade(*actor);
            break;
        case Step::Flee:
            if (!grenade)
            {
                Calm(*actor);
            }
            else if (const Walk walk = UpdateWalk(); walk == Walk::Failed || walk == Walk::Arrived)
            {
                StopWalking();
                mStep = Step::Brace;
            }
            else
            {
                GetController().RequestGait(SpeedClass::Sprint);
            }
            break;
        case Step::Brace:
            if (!grenade)
            {
                Calm(*actor);
            }
            else if (!IsInMove(*actor, MoveId::kGrenadeReaction))
            {
                GetController().RequestVelocity({}, {});
                GetController().RequestFacing(grenade->GetPosition() - actor->GetPosition(), {});
            }
            break;
        case Step::LookAround:
            mStep = IsInMove(*actor, kLookAround) ? mStep : Step::Idle;
            break;
        }
    }

private:
    enum class Step : u32
    {
        Flee,
        Brace, // nowhere to go, or far enough away
        LookAround,
        Idle,
    };
    static constexpr NameHash kLookAround = HashName("Dravik2_Move_LookAround");

    static const GenericProjectile *FindLive(EntityId id)
    {
        const GenericProjectile *grenade = GetProjectiles().FindClassInstance(id);
        return grenade && grenade->IsLaunched() && !grenade->IsDud() ? grenade : nullptr;
    }

    static bool IsInMove(const Actor &actor, NameHash move)
    {
        const ActorClient *client = actor.FindClient();
        const MoveManager *moves = client ? client->GetMoveManager() : nullptr;
        return moves && moves->GetCurrentMove() && moves->GetCurrentMove()->GetId() == move;
    }

    void NoticeGrenade(const Actor &actor)
    {
        CharacterAiController *mind = FindCharacterMind(GetController());
        if (!mind || !mind->GetBrain())
        {
            return;
        }
        const PerceptionRecord *best = nullptr;
        for (const PerceptionRecord &record : mind->GetBrain()->GetStimulusSensor().GetRecords())
        {
            if (record.mKind == StimulusKind::kFromAnybody && record.mState != PerceptionState::Stale &&
                (!best || record.mAge < best->mAge))
            {
                best = &record;
            }
        }
        const GenericProjectile *grenade = best ? FindLive(best->mEntity) : nullptr;
        if (!grenade || Length3(grenade->GetPosition() - actor.GetPosition()) >= kAlarmRange)
        {
            return;
        }
        mGrenade = grenade->GetId();
        PlayAiSpeech(mind->GetActor(), kGrenadeCall);
        const ActorClient *client = actor.FindClient();
        if (client && client->IsInMove())
        {
            RequestMoveEnd(actor.GetId()); // out of cover, too
        }
        const bool isNear = Length3(grenade->GetPosition() - actor.GetPosition()) < kSafeRange;
        mStep = isNear && WalkAwayFrom(grenade->GetPosition(), kSafeRange) != Walk::Failed ? Step::Flee : Step::Brace;
        if (mStep == Step::Brace)
        {
            RequestMove(actor.GetId(), MoveId::kGrenadeReaction);
        }
    }

    /// It has gone off.
    void Calm(const Actor &actor)
    {
        StopWalking();
        mGrenade = kNoEntity;
        if (IsInMove(actor, MoveId::kGrenadeReaction))
        {
            RequestMoveEnd(actor.GetId());
        }
        mStep = GetController().GetCurrentTargetId() == kNoEntity ? Step::LookAround : Step::Idle;
        if (mStep == Step::LookAround)
        {
            RequestMove(actor.GetId(), kLookAround);
        }
    }

    Step mStep = Step::Idle;
    EntityId mGrenade = kNoEntity;
};
}

const NodeType kGrenadeReactionNodeType{kId, MakeNode<GrenadeReactionAction>, MakeTask<GrenadeReactionTask>()};
}
