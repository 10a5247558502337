// Leaps away from grenades, or ducks. If there is one at the start, the task ends when the danger is over. Else it
// stays and watches for the next.

#include "ai/behaviour/node_types.h"
#include "ai/characters/character_controller.h"
#include "ai/perception/character_brain.h"
#include "ai/perception/speech_events.h"
#include "ai/tasks/game_support.h"
#include "ai/tasks/path_task.h"
#include "ai/tasks/task_families.h"
#include "entity/core/class_instance_table.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/moves/framework/move_requests.h"
#include "game/objects/projectile.h"

#include <cmath>

namespace Kovra
{
static constexpr u32 kId = 1031;
static constexpr f32 kRange = 15;       // metres
static constexpr f32 kBehind = -0.866f; // cosine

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
/// mounted gun or rides a vehicle, where he stays.
const GenericProjectile *FindNearGrenade(const AiController &controller)
{
    const CharacterAiController *mind = FindCharacterMind(controller);
    const PerceptionRecord *best = nullptr;
    if (!mind || !mind->GetBrain() || mind->GetActor().mTurret != kNoEntity || mind->GetActor().mVehicle != kNoEntity)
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
    return Length3(way) < kRange && !FliesAway(*grenade, way) ? grenade : nullptr;
}

class GrenadeReactionTask final : public TaskWithState<ActionTask, kId, 2>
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

    void Stop() override
    {
        RemoveChildTaskOfType(*this, FollowPathTask::kType);
        ActionTask::Stop();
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
        const bool isReacting = IsInMove(actor->GetId(), MoveId::kGrenadeReaction);
        mNextWish -= step;
        if (mStep != Step::Idle)
        {
            GetController().RequestVelocity({}, {});
        }
        switch (mStep)
        {
        case Step::Idle:
            if (const GenericProjectile *noticed = FindNearGrenade(GetController()))
            {
                Notice(*actor, *noticed);
            }
            else if (mEndsWithIt)
            {
                EndTask(*this, true);
            }
            break;
        case Step::Turn:
        case Step::Plan:
            if (!grenade)
            {
                mStep = Step::Idle;
            }
            else if (mStep == Step::Plan ? FindWayOut(*actor, *grenade) : Face(*actor, *grenade))
            {
                PlayAiSpeech(FindCharacterMind(GetController())->GetActor(), AiSpeech::kGrenade);
                mStep = mLeap == Vector3() ? Step::Brace : Step::Leap;
            }
            break;
        case Step::Brace:
        case Step::Leap:
            if (!grenade)
            {
                Calm(*actor);
            }
            else if (!isReacting)
            {
                React(*actor);
            }
            else if (mStep == Step::Leap)
            {
                mStep = Step::Wait;
            }
            break;
        case Step::Wait:
            if (isReacting && actor->mAlertness < u32(Awareness::Fighting))
            {
                // Else he would turn back as soon as he stands. In a fight he should.
                GetController().RequestFacing(actor->GetOrientation().GetForward(), {});
            }
            else if (!grenade && !isReacting)
            {
                LookAround(*actor);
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
        Turn, // towards a grenade behind him
        Plan, // where to
        Brace,
        Leap,
        Wait, // until it has exploded
        LookAround,
    };
    static constexpr NameHash kLookAround = HashName("Dravik2_Move_LookAround");

    void Notice(const Actor &actor, const GenericProjectile &grenade)
    {
        const Vector3 way = grenade.GetPosition() - actor.GetPosition(), ahead = actor.GetOrientation().GetForward();
        const bool isBehind = Dot3(Normalised({way.x, 0, way.z}), Normalised({ahead.x, 0, ahead.z})) < kBehind;
        mGrenade = grenade.GetId();
        mLeap = {};
        mNextWish = 0;
        mStep = isBehind ? Step::Turn : Step::Plan;
        if (const ActorClient *client = actor.FindClient(); client && client->IsInMove())
        {
            RequestMoveEnd(actor.GetId()); // he may be in cover
        }
    }

    /// Returns true once he looks at it. His body follows only when the look has turned far.
    bool Face(const Actor &actor, const GenericProjectile &grenade)
    {
        constexpr f32 kFaces = 0.998629f; // cosine
        const Vector3 way = Normalised(grenade.GetPosition() - actor.GetPosition());
        GetController().RequestFacing(way, {});
        return Dot3(GetController().GetHostAimDirection(), way) > kFaces;
    }

    /// Plans a path out of its reach, and leaps along the first metre unless that leads towards it. Returns false while
    /// he plans.
    bool FindWayOut(const Actor &actor, const GenericProjectile &grenade)
    {
        FollowPathTask *path = FindPathTask(*this);
        PathStatus status = path ? path->GetPathStatus() : PathStatus::Failed;
        if (!path && (path = AddPathTask(*this)))
        {
            status = path->RequestPathWithRadius(grenade.GetPosition(), kRange);
        }
        if (status == PathStatus::Pending)
        {
            return false;
        }
        if (status == PathStatus::Ready && !path->GetPath().IsEmpty())
        {
            const Vector3 here = actor.GetPosition(), place = ProjectOnPath(path->GetPath(), 0, here, 1).mPosition;
            const bool leadsAway =
                Length3(place - grenade.GetPosition()) >= Length3(path->GetAgentPosition() - grenade.GetPosition());
            mLeap = leadsAway ? Normalised({place.x - here.x, 0, place.z - here.z}) : Vector3();
        }
        RemoveChildTaskOfType(*this, FollowPathTask::kType);
        return true;
    }

    /// Another move may still run, or there may be no room here: then he tries again.
    void React(const Actor &actor)
    {
        constexpr f32 kBetweenWishes = 0.1f; // seconds
        if (mNextWish <= 0)
        {
            mNextWish = kBetweenWishes;
            DirectedMoveRequest request;
            request.mMove = MoveId::kGrenadeReaction;
            request.mValues[0] = mLeap.x;
            request.mValues[1] = mLeap.y;
            request.mValues[2] = mLeap.z;
            RequestMove(actor.GetId(), request);
        }
    }

    void Calm(const Actor &actor)
    {
        mStep = Step::Idle;
        if (IsInMove(actor.GetId(), MoveId::kGrenadeReaction))
        {
            RequestMoveEnd(actor.GetId());
        }
    }

    /// Unless his enemy is upon him.
    void LookAround(const Actor &actor)
    {
        constexpr f32 kClose = 5; // metres
        const GamePhysicalObject *target = FindGamePhysicalObject(GetController().GetCurrentTargetId());
        const bool isClose = target && Length3(target->GetPosition() - actor.GetPosition()) < kClose;
        mStep = isClose ? Step::Idle : Step::LookAround;
        if (!isClose)
        {
            RequestMove(actor.GetId(), kLookAround);
        }
    }

    Step mStep = Step::Idle;
    EntityId mGrenade = kNoEntity;
    Vector3 mLeap;     // unit vector; zero: he stays and ducks
    f32 mNextWish = 0; // seconds until he asks for the move again
    bool mEndsWithIt = false;
};
}

bool IsGrenadeNear(const AiController &controller)
{
    return FindNearGrenade(controller) != nullptr;
}

const NodeType kGrenadeReactionNodeType{kId, MakeNode<GrenadeReactionAction>, MakeTask<GrenadeReactionTask>()};
}
