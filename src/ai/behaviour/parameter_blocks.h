#pragma once

// What a tree may say about a move that it wants: a few parameters, which become the move's request when it starts.

#include "ai/behaviour/node_fields.h"
#include "game/moves/framework/move_requests.h"

namespace Kovra
{
/// The plain one is empty.
class ParameterBlock
{
public:
    virtual ~ParameterBlock() = default;

    virtual void Read(Stream &) {}
    virtual void Write(Stream &) const {}
    /// What people say about it who write a tree.
    virtual void TransferFields(NodeFields &) {}
    /// Into the request of its move. False, and nothing may be asked for, when a value is missing or of another kind.
    virtual bool Evaluate(BehaviourTask &, MoveRequestPayload &) const { return true; }
};

/// Where: of a JumpMoveRequest.
class PositionParameterBlock final : public ParameterBlock
{
public:
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;
    bool Evaluate(BehaviourTask &task, MoveRequestPayload &request) const override;

    NodeParameter mPosition;
};

/// Whom: of a MeleeMoveRequest.
class EntityParameterBlock final : public ParameterBlock
{
public:
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;
    bool Evaluate(BehaviourTask &task, MoveRequestPayload &request) const override;

    NodeParameter mEntity;
};

/// Whom and how: of a SuicideMoveRequest.
class EntityAnimationParameterBlock final : public ParameterBlock
{
public:
    void TransferFields(NodeFields &fields) override { fields(mEntity, mAnimation); }
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;
    bool Evaluate(BehaviourTask &task, MoveRequestPayload &request) const override;

    NodeParameter mEntity;
    NodeParameter mAnimation{ParameterMode::Attribute};
};

/// Where and how, in all detail: of a PositionedMoveRequest.
class AnimationParameterBlock final : public ParameterBlock
{
public:
    AnimationParameterBlock();
    void TransferFields(NodeFields &fields) override { fields(mParameters[0], mParameters[1], mParameters[8]); }
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;
    bool Evaluate(BehaviourTask &task, MoveRequestPayload &request) const override;

    static constexpr u32 kCount = 15;
    NodeParameter mParameters[kCount];
};

/// A move that trees may ask for.
struct AiMoveType
{
    const char *mMove;
    const char *mName; // for people
    u32 mRequestSize;
    ParameterBlock *(*mCreateBlock)(); // null: the move wants to know nothing
};
/// Null when there is none.
const AiMoveType *FindAiMoveType(NameHash move);
}
