// Actions of one step: 103 idles, 110 sets a variable or a property, 123 teleports the agent, 1015 does nothing and
// succeeds. 116, 119 and 120 are notes in a tree, whose first child takes their place.

#include "ai/behaviour/node_types.h"
#include "ai/control/ai_controller.h"
#include "ai/tasks/task_families.h"
#include "core/containers/dynamic_string.h"

namespace Kovra
{
namespace
{
struct IdleAction final : NodeWithFields<ActionNode, 103, 1>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override { fields.Unused(version == 0 ? 4 : 0); }
};
using IdleActionTask = TaskWithState<ActionTask, 103, 1>;

struct SetValueAction final : NodeWithFields<ActionNode, 110, 3>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        version < 3 ? fields.ReadVariable(mTarget) : fields(mTarget);
        if (version > 1)
        {
            fields(mValue);
            return;
        }
        TypedValue value;
        version == 1 ? ReadTypedValue(fields.GetStream(), value) : ReadLegacyTypedValue(fields.GetStream(), value);
        fields.Set(mValue, NodeParameter(value));
    }

    NodeParameter mTarget, mValue;
};

class SetVariableAction final : public TaskWithState<ActionTask, 110, 4>
{
public:
    using TaskWithState::TaskWithState;
    bool Start() override
    {
        StartTask(*this);
        const auto *node = GetNode<SetValueAction>();
        TypedValue value;
        const bool isSet =
            node && EvaluateParameter(node->mValue, *this, value) && AssignParameter(node->mTarget, *this, value);
        EndTask(*this, isSet);
        return isSet;
    }
};

struct TeleportAction final : NodeWithFields<ActionNode, 123, 6>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        fields.If(version == 6, mPosition, mRotation, mTurns);
    }

    NodeParameter mPosition, mRotation;
    bool mTurns = false; // else it keeps its orientation
};

class PlaceAction final : public TaskWithState<ActionTask, 123>
{
public:
    using TaskWithState::TaskWithState;
    bool Start() override
    {
        StartTask(*this);
        const auto *node = GetNode<TeleportAction>();
        Vector3 position;
        Vector4 rotation;
        TypedValue value;
        const bool isKnown =
            node && EvaluateVector(node->mPosition, *this, position) &&
            (!node->mTurns || (EvaluateParameter(node->mRotation, *this, value) && value.GetFourWordValue(rotation)));
        if (isKnown)
        {
            const Quaternion turn{rotation.x, rotation.y, rotation.z, rotation.w};
            const Matrix3 orientation =
                node->mTurns ? MatrixFromQuaternion(turn) : GetController().GetHostOrientation();
            GetController().SetHostTransform(position, orientation, true);
        }
        EndTask(*this, isKnown);
        return isKnown;
    }
};

struct CompleteAction final : NodeWithFields<ActionNode, 1015>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32) const override { fields(mFirst, mSecond, mThird); }

    NodeParameter mFirst, mSecond, mThird; // for designers
};

class SucceedTask final : public TaskWithState<ActionTask, 1015>
{
public:
    using TaskWithState::TaskWithState;
    bool Start() override
    {
        StartTask(*this);
        SetTaskDone(*this);
        return true;
    }
};

/// Reads or writes the text of a note. Notes never get tasks.
struct LabelAction final : NodeWithFields<ActionNode, 116>
{
    using NodeWithFields::NodeWithFields;
    bool SkipAtBuild() const override { return true; }
    void TransferFields(NodeFields &fields, u32) const override { fields.Stored(mText); }

    DynamicString mText;
};

struct NamedRangeAction final : NodeWithFields<ActionNode, 119, 2>
{
    using NodeWithFields::NodeWithFields;
    bool SkipAtBuild() const override { return true; }
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        fields.If(version == 2, mLow);
        fields.If(version >= 1, mHigh);
        fields.Stored(mText);
    }

    f32 mLow = 0, mHigh = 100;
    DynamicString mText;
};

struct PassThroughAction final : NodeWithFields<ActionNode, 120>
{
    using NodeWithFields::NodeWithFields;
    bool SkipAtBuild() const override { return true; }
};
}

const NodeType kIdleNodeType{103, MakeNode<IdleAction>, MakeTask<IdleActionTask>(), MakeTask<IdleActionTask>()};
const NodeType kSetValueNodeType{
    110, MakeNode<SetValueAction>, MakeTask<SetVariableAction>(), MakeTask<SetVariableAction>()};
const NodeType kTeleportNodeType{123, MakeNode<TeleportAction>, MakeTask<PlaceAction>(), MakeTask<PlaceAction>()};
const NodeType kCompleteNodeType{1015, MakeNode<CompleteAction>, MakeTask<SucceedTask>()};
const NodeType kLabelNodeType{116, MakeNode<LabelAction>};
const NodeType kNamedRangeNodeType{119, MakeNode<NamedRangeAction>};
const NodeType kPassThroughNodeType{120, MakeNode<PassThroughAction>};
}
