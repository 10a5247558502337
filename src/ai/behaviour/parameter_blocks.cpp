#include "ai/behaviour/parameter_blocks.h"

#include <new>

namespace Kovra
{
static constexpr u32 kAnimationVersion = 4;
static constexpr u32 kCounts[] = {10, 11, 12, 13, 15}; // number of parameters in each version

template <class Block>
static ParameterBlock *Create()
{
    return new (std::nothrow) Block;
}

template <class Request, class Block>
static constexpr AiMoveType Type(const char *move, const char *name)
{
    return {move, name, sizeof(Request), Create<Block>};
}

static constexpr AiMoveType Positioned(const char *move, const char *name)
{
    return Type<PositionedMoveRequest, AnimationParameterBlock>(move, name);
}

static constexpr AiMoveType Melee(const char *move, const char *name)
{
    return Type<MeleeMoveRequest, EntityParameterBlock>(move, name);
}

static constexpr AiMoveType Reaction(const char *move, const char *name)
{
    return {move, name, sizeof(MoveRequestPayload), nullptr};
}

static constexpr AiMoveType kMoveTypes[] = {
    Positioned("Dravik2_GenericMove_With_Pos_And_Ori", "Move With Target Pos and Ori"),
    Reaction("Dravik2_Move_ShotReaction", "Shot Reaction"),
    Reaction("Dravik2_Move_LookAround", "Look Around"),
    Reaction("Dravik2_Move_SuspiciousReaction", "Suspicious Reaction"),
    Reaction("Dravik2_Move_ReturnToPassive", "Return To Passive"),
    Reaction("Dravik2_Move_PointForward", "Point Forward"),
    Positioned("Dravik2_Move_AICover_Enter", "Enter Low Cover"),
    Reaction("Dravik2_Move_AICover_In", "In Low Cover"),
    Positioned("Dravik2_Move_AICover_Return", "Return To Low Cover"),
    Positioned("Dravik2_Move_AICover_EnterHigh", "Enter High Cover"),
    Reaction("Dravik2_Move_AICover_InHigh", "In High Cover"),
    Positioned("Dravik2_Move_AICover_ReturnHigh", "Return To High Cover"),
    Melee("Dravik2_Move_MeleeAttack", "Melee Attack"),
    Melee("Dravik2_Move_MeleeAttackRangeMedium", "Melee Medium Range Attack"),
    Type<SuicideMoveRequest, EntityAnimationParameterBlock>("Dravik2_Move_Suicide", "Suicide"),
};

const AiMoveType *FindAiMoveType(NameHash move)
{
    for (const AiMoveType &type : kMoveTypes)
    {
        if (HashName(type.mMove) == move)
        {
            return &type;
        }
    }
    return nullptr;
}

// The blocks

void PositionParameterBlock::TransferBody(RecordFields &fields) const
{
    fields.Version(0);
    fields(mPosition);
}

bool PositionParameterBlock::Evaluate(BehaviourTask &task, MoveRequestPayload &request) const
{
    return EvaluateVector(mPosition, task, static_cast<JumpMoveRequest &>(request).mStart);
}

void EntityParameterBlock::TransferBody(RecordFields &fields) const
{
    fields.Version(4);
    fields(mEntity);
}

bool EntityParameterBlock::Evaluate(BehaviourTask &task, MoveRequestPayload &request) const
{
    return EvaluateEntity(mEntity, task, static_cast<MeleeMoveRequest &>(request).mTarget);
}

void EntityAnimationParameterBlock::TransferBody(RecordFields &fields) const
{
    fields.If(fields.Version(1) == 1, mEntity, mAnimation);
}

bool EntityAnimationParameterBlock::Evaluate(BehaviourTask &task, MoveRequestPayload &request) const
{
    auto &suicide = static_cast<SuicideMoveRequest &>(request);
    return EvaluateEntity(mEntity, task, suicide.mTarget) && EvaluateAsset(mAnimation, task, suicide.mClip);
}

static NodeParameter Constant(const TypedValue &value)
{
    return NodeParameter(value);
}

static NodeParameter Choice(u32 value, NameHash type)
{
    return NodeParameter(MakeValue(&TypedValue::AssignEnumValue, EnumValue{value, type}));
}

AnimationParameterBlock::AnimationParameterBlock()
    : mParameters{NodeParameter(),
                  NodeParameter(),
                  Constant(MakeBoolValue(false)),
                  Choice(3, 0x7F4F7204),
                  Choice(3, 0xEB47FC16),
                  Constant(MakeFloatValue(0.1f)),
                  Constant(MakeFloatValue(0.1f)),
                  Constant(MakeBoolValue(false)),
                  NodeParameter(ParameterMode::Attribute),
                  Constant(MakeBoolValue(false)),
                  Choice(0, 0x5A30839D),
                  Constant(MakeBoolValue(false)),
                  Choice(0, 0x5A2EBF53),
                  Constant(MakeBoolValue(true)),
                  Constant(MakeFloatValue(0.5f))}
{
}

void AnimationParameterBlock::TransferBody(RecordFields &fields) const
{
    const u32 version = fields.Version(kAnimationVersion);
    for (u32 i = 0; !fields.HasFailed() && i < kCounts[version]; ++i)
    {
        fields(mParameters[i]);
    }
}

bool AnimationParameterBlock::Evaluate(BehaviourTask &task, MoveRequestPayload &request) const
{
    const NodeParameter(&p)[kCount] = mParameters;
    auto result = static_cast<PositionedMoveRequest &>(request);
    TypedValue rotation;
    Vector4 turn;
    bool stops, blends, holds, replaces, takesLength;
    if (!EvaluateVector(p[0], task, result.mPosition) || !EvaluateParameter(p[1], task, rotation) ||
        !rotation.GetFourWordValue(turn) || !EvaluateBool(p[2], task, stops) ||
        !EvaluateEnum(p[3], task, result.mPositionPath) || !EvaluateEnum(p[4], task, result.mOrientationPath) ||
        !EvaluateFloat(p[5], task, result.mBlendTime) || !EvaluateFloat(p[6], task, result.mBlendOutTime) ||
        !EvaluateBool(p[7], task, blends) || !EvaluateAsset(p[8], task, result.mClip) ||
        !EvaluateBool(p[9], task, holds) || !EvaluateEnum(p[10], task, result.mThirdParameter) ||
        !EvaluateBool(p[11], task, replaces) || !EvaluateEnum(p[12], task, result.mFirstParameter) ||
        !EvaluateBool(p[13], task, takesLength) || !EvaluateFloat(p[14], task, result.mDuration))
    {
        return false;
    }
    result.mOrientation = MatrixFromQuaternion({turn.x, turn.y, turn.z, turn.w});
    result.mStopsWithBlend = stops;
    result.mBlends = blends;
    result.mHolds = holds;
    result.mReplacesStance = replaces;
    result.mTakesClipLength = takesLength;
    static_cast<PositionedMoveRequest &>(request) = result;
    return true;
}
}
