// Suicide bombers: 1037 puts the charge on the character's back, 1038 lights it and explodes with him.

#include "ai/behaviour/node_types.h"
#include "ai/control/ai_controller.h"
#include "ai/tasks/game_support.h"
#include "ai/tasks/task_families.h"
#include "animation/animation_tree.h"
#include "animation/clip_tags.h"
#include "core/maths/random.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/moves/framework/game_move.h"
#include "game/moves/framework/move_requests.h"
#include "game/objects/projectile.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
namespace
{
using TakeChargeAction = NodeWithFields<ActionNode, 1037, 1>;
using LightChargeAction = NodeWithFields<ActionNode, 1038, 1>;

class TakeChargeTask final : public TaskWithState<ActionTask, 1037, 1>
{
public:
    using TaskWithState::TaskWithState;
    bool Start() override
    {
        StartTask(*this);
        Actor *actor = GetControlledActor(GetController());
        const bool hasCharge = actor && TakeCarriedCharge(*actor);
        EndTask(*this, hasCharge);
        return hasCharge;
    }

    /// Takes the charge again after loading. The checkpoint has it among his items.
    void OnFrame() override
    {
        Actor *actor = HasFlag(HasEnded) && !HasFlag(Failed) ? GetControlledActor(GetController()) : nullptr;
        if (actor && actor->GetHealth() > 0)
        {
            TakeCarriedCharge(*actor);
        }
    }
};

class LightChargeTask final : public TaskWithState<ActionTask, 1038, 1>
{
public:
    using TaskWithState::TaskWithState;

    bool Start() override
    {
        StartTask(*this);
        mElapsed = 0;
        mDelay = -1;
        const Actor *actor = GetControlledActor(GetController());
        const bool hasCharge = actor && FindCarriedCharge(*actor);
        if (!hasCharge)
        {
            EndTask(*this, false);
        }
        return hasCharge;
    }

    void Think(f32 step) override
    {
        Actor *actor = GetControlledActor(GetController());
        if (HasFlag(Done))
        {
            return;
        }
        if (!actor || actor->GetHealth() <= 0)
        {
            EndTask(*this, false);
            return;
        }
        if (mDelay < 0 && IsLit(*actor))
        {
            const Blueprint *data = FindObjectBlueprint(*actor);
            mDelay = RandomFloatInRange(
                GetThreadRandom(), GetBlueprintFloat(data, 0x661966B9, 1), GetBlueprintFloat(data, 0x661965CB, 2));
        }
        mElapsed += mDelay < 0 ? 0 : step;
        if (mDelay >= 0 && mElapsed >= mDelay)
        {
            EndTask(*this, DetonateCarriedCharge(*actor)); // the actor may no longer exist
        }
    }

    void TransferState(RecordFields &state) const override { state(mElapsed, mDelay); }

private:
    /// The suicide move marks the moment. Characters without that move light the charge at once.
    static bool IsLit(const Actor &actor)
    {
        const ActorClient *client = actor.FindClient();
        const MoveManager *moves = client ? client->GetMoveManager() : nullptr;
        if (!moves || !moves->FindMoveById(MoveId::kSuicide))
        {
            return true;
        }
        const Move *move = moves->GetCurrentMove();
        return move && move->GetId() == MoveId::kSuicide && client->GetModel() &&
               (CollectActiveChildFlags(client->GetModel()->GetAnimationTree()) & ClipTag::ChargeLit);
    }

    f32 mElapsed = 0; // seconds since it was lit
    f32 mDelay = -1;  // seconds; below 0: not lit yet
};
}

const NodeType kTakeChargeNodeType{1037, MakeNode<TakeChargeAction>, MakeTask<TakeChargeTask>()};
const NodeType kLightChargeNodeType{1038, MakeNode<LightChargeAction>, MakeTask<LightChargeTask>()};
}
