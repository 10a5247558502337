// Actions of characters with objects and with each other: 1016 mans the gun assigned to them, 1017 leaves it, 1019
// picks up the partner's body, 1020 lays it down, 1021 revives the partner.

#include "ai/behaviour/node_types.h"
#include "ai/characters/character_controller.h"
#include "ai/tasks/game_support.h"
#include "ai/tasks/task_families.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/moves/framework/game_move.h"
#include "game/moves/framework/move_requests.h"
#include "game/moves/locomotion/body_probe.h"
#include "game/moves/move_clips.h"

#include <utility>

namespace Kovra
{
namespace
{
using MountAction = NodeWithFields<ActionNode, 1016, 1>;
using DismountAction = NodeWithFields<ActionNode, 1017, 1>;
using TakeBodyAction = NodeWithFields<ActionNode, 1019, 1>;
using DropBodyAction = NodeWithFields<ActionNode, 1020, 1>;
using HelpUpAction = NodeWithFields<ActionNode, 1021, 1>;

/// Requests a move that involves a partner or an object, and lasts as long as the move.
class CompanyTask : public ActionTask
{
public:
    using ActionTask::ActionTask;

    /// Restarts the wait after loading, as moves aren't saved.
    void OnFrame() override { mWaitTime = 0; }
    bool CanInterrupt() override { return !mIsMoving; }

    void Think(f32 step) override
    {
        constexpr f32 kLongestWait = 0.3f; // seconds until it begins
        CharacterAiController *mind = FindCharacterMind(GetController());
        const ActorClient *client = mind ? mind->GetActor().FindClient() : nullptr;
        if (HasFlag(Done))
        {
            return;
        }
        mWaitTime += step;
        const bool wasMoving = mIsMoving;
        mIsMoving = client && client->IsInMove();
        if (!client || (!mIsMoving && (wasMoving || mWaitTime > kLongestWait)))
        {
            mIsMoving = false;
            EndTask(*this, client && HasSucceeded(*mind));
        }
    }

protected:
    /// Ends the task and returns false if there is no partner.
    bool Begin(NameHash move, EntityId partner, LocomotionMoveRequest request = {})
    {
        const CharacterAiController *mind = FindCharacterMind(GetController());
        request.mMove = move;
        request.mPartner = partner;
        mIsMoving = false;
        mWaitTime = 0;
        const bool hasAsked = mind && partner != kNoEntity && RequestMove(mind->GetActor().GetId(), request);
        if (!hasAsked)
        {
            EndTask(*this, false);
        }
        return hasAsked;
    }
    virtual bool HasSucceeded(CharacterAiController &mind) = 0;

    /// Returns kNoEntity if the agent isn't a character.
    EntityId GetTurret() const
    {
        const CharacterAiController *mind = FindCharacterMind(GetController());
        return mind ? mind->mMemory.mTurret : kNoEntity;
    }
    EntityId GetPartner() const
    {
        const Actor *actor = GetControlledActor(GetController());
        return actor ? actor->mPartner : kNoEntity;
    }

private:
    bool mIsMoving = false;
    f32 mWaitTime = 0; // seconds
};

class MountTask final : public TaskWithState<CompanyTask, 1016, 1>
{
public:
    using TaskWithState::TaskWithState;
    bool Start() override
    {
        StartTask(*this);
        if (Actor *actor = GetControlledActor(GetController()))
        {
            actor->SetActorConditionState(Posture::Stand);
        }
        return Begin(MoveId::kMount, GetTurret());
    }

private:
    bool HasSucceeded(CharacterAiController &mind) override { return mind.GetActor().mTurret == mind.mMemory.mTurret; }
};

class DismountTask final : public TaskWithState<CompanyTask, 1017, 1>
{
public:
    using TaskWithState::TaskWithState;
    bool Start() override
    {
        StartTask(*this);
        return Begin(MoveId::kDismount, GetTurret());
    }

private:
    bool HasSucceeded(CharacterAiController &mind) override
    {
        const bool isOff = mind.GetActor().mTurret == kNoEntity;
        mind.mMemory.mTurret = isOff ? kNoEntity : mind.mMemory.mTurret;
        return isOff;
    }
};

class TakeBodyTask final : public TaskWithState<CompanyTask, 1019, 1>
{
public:
    using TaskWithState::TaskWithState;
    bool Start() override
    {
        StartTask(*this);
        const Actor *actor = GetControlledActor(GetController());
        ActorClient *bearer = actor ? actor->FindClient() : nullptr;
        const ActorClient *body = FindActorClient(GetPartner());
        LocomotionMoveRequest request;
        const bool canTake = bearer && body && PrepareGrab(*bearer, *body, request);
        return Begin(MoveId::kGrabBody, canTake ? GetPartner() : kNoEntity, request);
    }

private:
    bool HasSucceeded(CharacterAiController &mind) override
    {
        const ActorClient *client = mind.GetActor().FindClient();
        return client && client->mCarriesBody;
    }
};

class DropBodyTask final : public TaskWithState<CompanyTask, 1020, 1>
{
public:
    using TaskWithState::TaskWithState;
    bool Start() override
    {
        StartTask(*this);
        LocomotionMoveRequest request;
        request.mAnimation = MoveClip::kDropBody;
        return Begin(MoveId::kDropBody, GetPartner(), request);
    }

private:
    bool HasSucceeded(CharacterAiController &mind) override
    {
        const ActorClient *client = mind.GetActor().FindClient();
        return client && !client->mCarriesBody;
    }
};

class HelpUpTask final : public TaskWithState<ActionTask, 1021, 1>
{
public:
    using TaskWithState::TaskWithState;
    void TransferState(RecordFields &state) const override { state(mRestTime); }

    bool Start() override
    {
        constexpr f32 kRest = 1.5f; // seconds
        StartTask(*this);
        Actor *actor = GetControlledActor(GetController());
        Actor *partner = actor ? FindActor(actor->mPartner) : nullptr;
        const ActorClient *client = actor ? actor->FindClient() : nullptr;
        const bool canHelp = partner && partner->GetPosture() == Posture::Down && client && !client->mCarriesBody;
        if (!canHelp)
        {
            EndTask(*this, false);
            return false;
        }
        partner->StartRevive(actor->GetId(), -1);
        actor->mReviveTarget = partner->GetId();
        mRestTime = kRest;
        return true;
    }

    /// Restarts the revival after loading, once all characters exist.
    void OnFrame() override { mMustBegin = HasFlag(Running); }

    void Think(f32 step) override
    {
        Actor *actor = GetControlledActor(GetController());
        Actor *partner = actor ? FindActor(actor->mPartner) : nullptr;
        if (HasFlag(Done))
        {
            return;
        }
        if (partner && std::exchange(mMustBegin, false))
        {
            partner->StartRevive(actor->GetId(), -1);
        }
        if (!partner || partner->GetHealth() <= 0)
        {
            LetGo(actor);
            EndTask(*this, false);
            return;
        }
        if (actor->mReviveTarget != kNoEntity && partner->GetPosture() == Posture::Down)
        {
            return;
        }
        mRestTime -= step;
        if (mRestTime < 0)
        {
            EndTask(*this, true);
        }
    }

    void Stop() override
    {
        LetGo(GetControlledActor(GetController()));
        ActionTask::Stop();
    }

private:
    static void LetGo(Actor *actor)
    {
        Actor *helped = actor ? FindActor(actor->mReviveTarget) : nullptr;
        if (helped && helped->mRevive.mReviver == actor->GetId())
        {
            helped->EndRevive();
        }
        if (actor)
        {
            actor->mReviveTarget = kNoEntity;
        }
    }

    f32 mRestTime = 0; // seconds left after the partner got up
    bool mMustBegin = false;
};
}

const NodeType kMountNodeType{1016, MakeNode<MountAction>, MakeTask<MountTask>()};
const NodeType kDismountNodeType{1017, MakeNode<DismountAction>, MakeTask<DismountTask>()};
const NodeType kTakeBodyNodeType{1019, MakeNode<TakeBodyAction>, MakeTask<TakeBodyTask>()};
const NodeType kDropBodyNodeType{1020, MakeNode<DropBodyAction>, MakeTask<DropBodyTask>()};
const NodeType kHelpUpNodeType{1021, MakeNode<HelpUpAction>, MakeTask<HelpUpTask>()};
}
