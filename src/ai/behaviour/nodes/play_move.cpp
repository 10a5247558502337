// Makes the character perform a move, and lasts as long as the move.

#include "ai/behaviour/node_types.h"
#include "ai/behaviour/parameter_blocks.h"
#include "ai/characters/character_controller.h"
#include "ai/perception/perception_record.h"
#include "ai/tasks/game_support.h"
#include "ai/tasks/task_families.h"
#include "entity/messages/entity_message.h"
#include "game/characters/characters.h"
#include "game/moves/framework/move_requests.h"

namespace Kovra
{
static constexpr u32 kId = 111;

namespace
{
struct PlayMoveAction final : ActionNode
{
    explicit PlayMoveAction(u32 taskType) : ActionNode(kId, taskType) { mNotifies = true; }
    ~PlayMoveAction() override { delete mParameters; }

    /// Reads the form that comes from text.
    void TransferFields(NodeFields &fields, u32) const override
    {
        fields(mMove);
        fields.Edit(*this).MakeParameters();
        if (mParameters)
        {
            mParameters->TransferFields(fields);
        }
    }
    void TransferBody(NodeFields &fields) const override
    {
        fields.Version(0);
        const u32 version = fields.Version(3);
        ActionNode::TransferBody(fields);
        fields(mMove);
        if (version == 0 || fields.Value(FindAiMoveType(mMove) != nullptr))
        {
            TransferRequest(fields, version);
        }
        fields.If(version >= 2, mIsInterruptible);
        fields.Set(mNotifies, mNotifies || version < 3);
        if (fields.IsReading())
        {
            fields.Edit(*this).MakeParameters();
        }
        if (mParameters)
        {
            mParameters->TransferBody(fields);
        }
    }

    NameHash mMove = 0;
    bool mIsInterruptible = true;
    ParameterBlock *mParameters = nullptr; // owned; null if the move has no parameters

private:
    /// The header of a request, which the parameters replace.
    void TransferRequest(NodeFields &fields, u32 version) const
    {
        constexpr u32 kSize = 12; // bytes
        const u32 size = version == 0 ? kSize : fields.Count(kSize);
        if (fields.IsReading())
        {
            return fields.Unused(size);
        }
        fields.Unused(4);
        fields(mMove);
        fields.Unused(4);
    }
    void MakeParameters()
    {
        const AiMoveType *type = FindAiMoveType(mMove);
        delete mParameters;
        mParameters = type && type->mCreateBlock ? type->mCreateBlock() : nullptr;
    }
};

class PlayMoveTask final : public TaskWithState<ActionTask, kId>
{
public:
    using TaskWithState::TaskWithState;

    bool Start() override
    {
        StartTask(*this);
        const auto *node = GetNode<PlayMoveAction>();
        const AiMoveType *type = node ? FindAiMoveType(node->mMove) : nullptr;
        const bool hasAsked = type && Ask(*node, *type);
        if (!hasAsked)
        {
            EndTask(*this, false);
        }
        return hasAsked;
    }

    /// Requests the move again after loading, as the body doesn't save it.
    void OnFrame() override
    {
        const auto *node = GetNode<PlayMoveAction>();
        const AiMoveType *type = node && HasFlag(Running) && !HasFlag(Done) ? FindAiMoveType(node->mMove) : nullptr;
        if (type && !Ask(*node, *type))
        {
            EndTask(*this, false);
        }
    }

    void Think(f32 step) override
    {
        constexpr f32 kLongestWait = 0.3f; // seconds until it begins
        const bool isMoving = IsMoving();  // another one may follow by itself
        const bool isThere = FindActorClient(GetController().GetHost().GetEntityId()) != nullptr;
        mWaitTime += step;
        mHasBegun |= isMoving;
        if (!HasFlag(Done) && !isMoving && (mHasBegun || !isThere || mWaitTime > kLongestWait))
        {
            EndTask(*this, mHasBegun && isThere);
        }
    }

    bool HandleMessage(const EntityMessage &message) override
    {
        if (message.mId == MessageId::EndMove && mHasBegun && !IsMoving())
        {
            EndTask(*this, false); // something else has ended the move
        }
        return false;
    }

    bool CanInterrupt() override
    {
        const auto *node = GetNode<PlayMoveAction>();
        return !node || node->mIsInterruptible || HasReasonToEnd(node->mMove);
    }

    void Stop() override
    {
        if (IsMoving())
        {
            RequestMoveEnd(GetController().GetHost().GetEntityId());
        }
        ActionTask::Stop();
    }

private:
    bool IsMoving()
    {
        const auto *node = GetNode<PlayMoveAction>();
        return node && IsInMove(GetController().GetHost().GetEntityId(), node->mMove);
    }

    /// True if the move has lost its purpose: pointing at a target that has come near, or calming down when the fight
    /// starts again.
    bool HasReasonToEnd(NameHash move) const
    {
        constexpr f32 kSeenNow = 0.5f, kNear = 20; // seconds, metres
        CharacterAiController *mind = FindCharacterMind(GetController());
        if (mind && move == HashName("Dravik2_Move_ReturnToPassive"))
        {
            return mind->GetAwareness() != Awareness::Calm;
        }
        const PerceptionRecord *focus =
            mind && move == HashName("Dravik2_Move_PointForward") ? mind->GetFocus() : nullptr;
        return focus && focus->mState != PerceptionState::Stale && mind->IsTargetKnown(focus->mEntity, kSeenNow) &&
               Length3(focus->mSourcePosition - mind->GetHostPosition()) < kNear;
    }

    bool Ask(const PlayMoveAction &node, const AiMoveType &type)
    {
        mWaitTime = 0;
        mHasBegun = false;
        PositionedMoveRequest request; // the largest request
        static_assert(sizeof(request) >= sizeof(MeleeMoveRequest) && sizeof(request) >= sizeof(SuicideMoveRequest));
        if (node.mParameters && !node.mParameters->Evaluate(*this, request))
        {
            return false;
        }
        request.mMove = node.mMove;
        return PostMoveRequest(GetController().GetHost().GetEntityId(), request, type.mRequestSize);
    }

    f32 mWaitTime = 0; // seconds
    bool mHasBegun = false;
};
}

const NodeType kPlayMoveNodeType{kId, MakeNode<PlayMoveAction>, MakeTask<PlayMoveTask>()};
}
