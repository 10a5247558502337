// 104 aims at a place, 112 turns the body towards it. Both continue until stopped, or end once they point there.

#include "ai/behaviour/node_types.h"
#include "ai/control/ai_controller.h"
#include "ai/tasks/game_support.h"
#include "ai/tasks/task_families.h"
#include "core/maths/scalar.h"
#include "entity/core/volume_base.h"
#include "game/characters/reference_points.h"

#include <cmath>

namespace Kovra
{
static constexpr f32 kNearest = 0.5f;  // metres; for nearer targets it looks beyond them
static constexpr f32 kBeyond = 2;      // metres beyond such a target
static constexpr i32 kLookRequest = 4; // HostRequest::mKind
static constexpr i32 kTurnRequest = 3;

namespace
{
/// Converts degrees to the cosine that a direction must exceed.
f32 GetAngleLimit(f32 degrees)
{
    return std::cos(ClampValue(degrees, 0, 180) * kDegree);
}

struct AimAtPositionAction final : NodeWithFields<ActionNode, 104, 3>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        if (version == 0)
        {
            constexpr u32 kObjectClass = 2;
            fields.ReadEntity(mTarget, kObjectClass);
            fields(mPoint);
            fields.Unused(5);
            return;
        }
        fields(mTarget);
        for (u32 i = 0; version == 1 && i < NodeParameter::kPathLength; ++i)
        {
            if (mTarget.mPath[i] == 0) // it used to be an entity
            {
                fields.Edit(mTarget).SetParameterPathStep(i, PositionProperty);
                break;
            }
        }
        fields(mPoint);
        fields.If(version > 1, mAngle);
        fields.If(version > 2, mEndsWhenFacing);
    }

    NodeParameter mTarget;
    NameHash mPoint = 0;                     // locator on the target entity
    NodeParameter mAngle{MakeFloatValue(3)}; // degrees
    bool mEndsWhenFacing = true;
};

struct FacePositionAction final : NodeWithFields<ActionNode, 112, 6>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        if (version < 2)
        {
            NodeParameter unused;
            version == 0 ? fields.ReadVariable(mTarget) : fields(unused);
            return;
        }
        fields(mTarget);
        fields.If(version > 3, mPoint);
        fields.If(version > 2, mAngle);
        fields.If(version > 4, mEndsWhenFacing);
        fields.If(version > 5, mKeepsTilt);
    }

    NodeParameter mTarget;
    NameHash mPoint = 0; // locator on the target entity
    NodeParameter mAngle{MakeFloatValue(3)};
    bool mEndsWhenFacing = true;
    bool mKeepsTilt = true;
};

class LookAtAction : public TaskWithState<ActionTask, 104, 3>
{
public:
    using TaskWithState::TaskWithState;

    bool Start() override
    {
        StartTask(*this);
        return Look();
    }
    void Think(f32) override
    {
        if (!HasFlag(Done) && !Look())
        {
            EndTask(*this, false);
        }
    }

protected:
    virtual Vector3 AdjustTarget(const Vector3 &target, const Vector3 & /*eye*/) { return target; }

private:
    bool Look()
    {
        const auto *node = GetNode<AimAtPositionAction>();
        Vector3 target;
        f32 angle;
        if (!node || !EvaluatePoint(node->mTarget, node->mPoint, *this, target) ||
            !EvaluateFloat(node->mAngle, *this, angle))
        {
            return false;
        }
        AiController &controller = GetController();
        const Vector3 eye = controller.GetHostPosition(BoneName::kEyes);
        const Vector3 way = Normalised(AdjustTarget(target, eye) - eye);
        controller.RequestAimDirection(way, {false, kLookRequest});
        if (node->mEndsWhenFacing && GetAngleLimit(angle) < Dot3(controller.GetHostAimDirection(), way))
        {
            SetTaskDone(*this);
        }
        return true;
    }
};

/// A target at its feet would make a character spin, so it looks at a point beyond it, and keeps that point while it
/// moves.
class CharacterFacePointTask final : public LookAtAction
{
public:
    using LookAtAction::LookAtAction;
    void TransferState(RecordFields &state) const override
    {
        state(mIsTooNear, mTarget.x, mTarget.y, mTarget.z, mBeyond.x, mBeyond.y, mBeyond.z);
    }

    /// Lets the character turn by itself, even under guidance.
    bool Start() override
    {
        constexpr HostState kMovedByFrame = 1;
        GetController().PushHostState(kMovedByFrame);
        mIsTooNear = false;
        return LookAtAction::Start();
    }
    void Stop() override
    {
        GetController().PopHostState();
        LookAtAction::Stop();
    }

protected:
    Vector3 AdjustTarget(const Vector3 &target, const Vector3 &eye) override
    {
        constexpr f32 kSame = 1e-3f; // metres
        if (!mIsTooNear || Length3(target - mTarget) >= kSame)
        {
            const Vector3 level{target.x - eye.x, 0, target.z - eye.z};
            const f32 distance = Length3(level);
            mIsTooNear = distance < kNearest && distance > 0;
            mTarget = target;
            mBeyond = mIsTooNear ? target + level * (kBeyond / distance) : target;
        }
        return mBeyond;
    }

private:
    bool mIsTooNear = false;
    Vector3 mTarget, mBeyond;
};

class TurnToAction final : public TaskWithState<ActionTask, 112, 5>
{
public:
    using TaskWithState::TaskWithState;

    bool Start() override
    {
        StartTask(*this);
        return Turn();
    }
    void Think(f32) override
    {
        if (!HasFlag(Done) && !Turn())
        {
            EndTask(*this, false);
        }
    }

private:
    bool Turn()
    {
        const auto *node = GetNode<FacePositionAction>();
        Vector3 target;
        f32 angle;
        if (!node || !EvaluatePoint(node->mTarget, node->mPoint, *this, target) ||
            !EvaluateFloat(node->mAngle, *this, angle))
        {
            return false;
        }
        AiController &controller = GetController();
        const Vector3 way = Normalised(target - controller.GetHostPosition());
        const Matrix3 now = controller.GetHostOrientation();
        const Matrix3 wanted = node->mKeepsTilt ? BasisFromDirection(-now.GetDown(), way) : MatrixFromDirection(way);
        controller.RequestOrientation(wanted, {false, kTurnRequest});
        if (node->mEndsWhenFacing && IsFacing(now.GetForward(), wanted.GetForward(), GetAngleLimit(angle)))
        {
            SetTaskDone(*this);
        }
        return true;
    }

    /// Characters are tested by where they look, as their bodies follow only when the look has turned far.
    bool IsFacing(const Vector3 &now, const Vector3 &wanted, f32 limit)
    {
        const Vector3 look = GetController().GetHostAimDirection();
        const auto level = [](const Vector3 &way) { return Normalised(Vector3{way.x, 0, way.z}); };
        return (look == Vector3() ? Dot3(now, wanted) : Dot3(level(look), level(wanted))) > limit;
    }
};
}

const NodeType kAimAtPositionNodeType{
    104, MakeNode<AimAtPositionAction>, MakeTask<CharacterFacePointTask>(), MakeTask<LookAtAction>()};
const NodeType kFacePositionNodeType{
    112, MakeNode<FacePositionAction>, MakeTask<TurnToAction>(), MakeTask<TurnToAction>()};
}
