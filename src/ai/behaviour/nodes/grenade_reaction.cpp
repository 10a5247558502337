// Escapes from grenades. If there is one at the start, the task ends when the danger is over. Else it stays and watches
// for the next.

#include "ai/behaviour/node_types.h"
#include "ai/characters/character_controller.h"
#include "ai/perception/character_brain.h"
#include "ai/perception/speech_events.h"
#include "ai/tasks/game_support.h"
#include "ai/tasks/walk_task.h"
#include "entity/core/class_instance_table.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/moves/framework/move_requests.h"
#include "game/objects/projectile.h"

#include <cmath>

namespace Kovra
{
static constexpr u32 kId = 1031;
static constexpr f32 kSafeRange = 9; // metres, outside the blast

namespace
{
using GrenadeReactionAction = NodeWithFields<ActionNode, kId, 1>;

const GenericProjectile *FindLive(EntityId id)
{
    const GenericProjectile *grenade = GetProjectiles().FindClassInstance(id);
    return grenade && grenade->IsLaunched() && !grenade->IsDud() ? grenade : nullptr;
}

/// True if the grenade was thrown at others, perhaps by the character himself. He checks again when it is slower.
bool FliesAway(const GenericProjectile &grenade, const Vector3 &way)
{
    constexpr f32 kRolls = 3; // metres a second
    const Vector3 velocity = grenade.GetVelocity();
    const f32 speed = std::hypot(velocity.x, velocity.z);
    return speed > kRolls && velocity.x * way.x + velocity.z * way.z > -speed;
}

/// Finds the latest grenade that the character has heard, if it can hurt him. Null if there is none, or if he mans a
/// mounted gun, where he stays.
const GenericProjectile *FindNearGrenade(const AiController &controller)
{
    const CharacterAiController *mind = FindCharacterMind(controller);
    const PerceptionRecord *best = nullptr;
    if (!mind || !mind->GetBrain() || mind->GetActor().mTurret != kNoEntity)
    {
        return nullptr;
    }
    for (const PerceptionRecord &record : mind->GetBrain()->GetStimulusSensor().GetRecords())
    {
        if (record.mKind == StimulusKind::kFromAnybody && record.mState != PerceptionState::Stale &&
            (!best || record.mAge < best->mAge))
        {
            best = &record;
        }
    }
    const GenericProjectile *grenade = best ? FindLive(best->mOriginEntity) : nullptr;
    if (!grenade)
    {
        return nullptr;
    }
    const Vector3 way = grenade->GetPosition() - controller.GetHost().GetPosition();
    return Length3(way) < kSafeRange && !FliesAway(*grenade, way) ? grenade : nullptr;
}

class GrenadeReactionTask final : public TaskWithState<WalkTask, kId, 2>
{
public:
    using TaskWithState::TaskWithState;
    void TransferState(RecordFields &state) const override { state(mEndsWithIt); }

    TaskStatus GetStatus() override
    {
        return HasFlag(Running) || FindNearGrenade(GetController()) ? TaskStatus::MustRun : TaskStatus::Fails;
    }

    bool Start() override
    {
        StartTask(*this);
        mStep = Step::Idle;
        mGrenade = kNoEntity;
        mEndsWithIt = FindNearGrenade(GetController()) != nullptr;
        return true;
    }

    /// Starts over after loading, as grenades aren't saved.
    void OnFrame() override { mStep = Step::Idle; }

    void Think(f32 step) override
    {
        const Actor *actor = GetControlledActor(GetController());
        if (!actor || step == 0 || HasFlag(Done) || actor->GetPosture() == Posture::Down)
        {
            return;
        }
        const GenericProjectile *grenade = FindLive(mGrenade);
        switch (mStep)
        {
        case Step::Idle:
            if (const GenericProjectile *noticed = FindNearGrenade(GetController()))
            {
                Flee(*actor, *noticed);
            }
            else if (mEndsWithIt)
            {
                EndTask(*this, true);
            }
            break;
        case Step::Flee:
            if (!grenade)
            {
                Calm(*actor);
            }
            else if (const Walk walk = UpdateWalk(); walk == Walk::Walking)
            {
                GetController().RequestGait(SpeedClass::Sprint);
            }
            else if (walk != Walk::Planning)
            {
                StopWalking();
                mStep = Step::Brace;
            }
            break;
        case Step::Brace:
            if (!grenade)
            {
                Calm(*actor);
                break;
            }
            GetController().RequestVelocity({}, {});
            GetController().RequestAimAt(grenade->GetPosition(), {});
            mNextWish -= step;
            if (mNextWish <= 0 && Length3(grenade->GetPosition() - actor->GetPosition()) < kSafeRange &&
                !IsInMove(actor->GetId(), MoveId::kGrenadeReaction))
            {
                constexpr f32 kBetweenWishes = 0.5f; // seconds: another move may run, or he can't duck here
                mNextWish = kBetweenWishes;
                RequestMove(actor->GetId(), MoveId::kGrenadeReaction);
            }
            break;
        case Step::LookAround:
            mStep = IsInMove(actor->GetId(), kLookAround) ? mStep : Step::Idle;
            break;
        }
    }

private:
    enum class Step : u32
    {
        Idle,
        Flee,
        Brace, // nowhere to go, or far enough away
        LookAround,
    };
    static constexpr NameHash kLookAround = HashName("Dravik2_Move_LookAround");

    void Flee(const Actor &actor, const GenericProjectile &grenade)
    {
        const ActorClient *client = actor.FindClient();
        mGrenade = grenade.GetId();
        mNextWish = 0;
        PlayAiSpeech(FindCharacterMind(GetController())->GetActor(), AiSpeech::kGrenade);
        if (client && client->IsInMove())
        {
            RequestMoveEnd(actor.GetId()); // he may be in cover
        }
        mStep = WalkAwayFrom(grenade.GetPosition(), kSafeRange) != Walk::Failed ? Step::Flee : Step::Brace;
    }

    /// Ends the reaction when the grenade has exploded.
    void Calm(const Actor &actor)
    {
        StopWalking();
        mGrenade = kNoEntity;
        if (IsInMove(actor.GetId(), MoveId::kGrenadeReaction))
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
    f32 mNextWish = 0; // seconds until he tries to duck again
    bool mEndsWithIt = false;
};
}

bool IsGrenadeNear(const AiController &controller)
{
    return FindNearGrenade(controller) != nullptr;
}

const NodeType kGrenadeReactionNodeType{kId, MakeNode<GrenadeReactionAction>, MakeTask<GrenadeReactionTask>()};
}
