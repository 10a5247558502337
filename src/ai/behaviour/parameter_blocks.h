#pragma once

// Parameters that a behaviour tree gives to a move. They become the move's request when it starts.

#include "ai/behaviour/node_fields.h"
#include "game/moves/framework/move_requests.h"

namespace Kovra
{
/// The base class has no parameters.
class ParameterBlock
{
public:
    virtual ~ParameterBlock() = default;

    virtual void TransferBody(RecordFields &) const {}
    /// Transfers the parameters that authors of trees can set.
    virtual void TransferFields(NodeFields &) const {}
    /// Fills in the request of the move. Returns false if a value is missing or of another kind; don't request the move
    /// then.
    virtual bool Evaluate(BehaviourTask &, MoveRequestPayload &) const { return true; }
};

/// The position for a JumpMoveRequest.
class PositionParameterBlock final : public ParameterBlock
{
public:
    void TransferBody(RecordFields &fields) const override;
    bool Evaluate(BehaviourTask &task, MoveRequestPayload &request) const override;

    NodeParameter mPosition;
};

/// The target of a MeleeMoveRequest.
class EntityParameterBlock final : public ParameterBlock
{
public:
    void TransferBody(RecordFields &fields) const override;
    bool Evaluate(BehaviourTask &task, MoveRequestPayload &request) const override;

    NodeParameter mEntity;
};

/// The target and the animation for a SuicideMoveRequest.
class EntityAnimationParameterBlock final : public ParameterBlock
{
public:
    void TransferFields(NodeFields &fields) const override { fields(mEntity, mAnimation); }
    void TransferBody(RecordFields &fields) const override;
    bool Evaluate(BehaviourTask &task, MoveRequestPayload &request) const override;

    NodeParameter mEntity;
    NodeParameter mAnimation{ParameterMode::Attribute};
};

/// Position, animation and all details for a PositionedMoveRequest.
class AnimationParameterBlock final : public ParameterBlock
{
public:
    AnimationParameterBlock();
    void TransferFields(NodeFields &fields) const override { fields(mParameters[0], mParameters[1], mParameters[8]); }
    void TransferBody(RecordFields &fields) const override;
    bool Evaluate(BehaviourTask &task, MoveRequestPayload &request) const override;

    static constexpr u32 kCount = 15;
    NodeParameter mParameters[kCount];
};

/// A move that behaviour trees can request.
struct AiMoveType
{
    const char *mMove;
    const char *mName; // human-readable
    u32 mRequestSize;
    ParameterBlock *(*mCreateBlock)(); // null if the move takes no parameters
};
/// Returns null if there is none.
const AiMoveType *FindAiMoveType(NameHash move);
}
