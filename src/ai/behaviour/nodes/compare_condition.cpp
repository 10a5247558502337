// Compares two values, or tests a single one.

#include "ai/behaviour/node_types.h"
#include "ai/tasks/task_families.h"

namespace Kovra
{
static constexpr u32 kId = 907;
static constexpr f32 kSameNumber = 1e-4f;
static constexpr f32 kSamePlace = 1e-6f; // squared metres

namespace
{
/// Stored, so keep the values.
enum class Operator : u32
{
    IsSomebody = 1,
    IsNobody = 2,
    IsTrue = 3,
    IsFalse = 4,
    Less = 5,
    LessOrEqual = 6,
    Equal = 7,
    GreaterOrEqual = 8,
    Greater = 9,
    Different = 10,
};

struct CompareConditionNode final : NodeWithFields<ConditionNode, kId, 4>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        if (version == 4)
        {
            fields(mLeft, mOperator, mRight);
        }
        else if (version > 0)
        {
            ReadOldForm(fields, version);
        }
    }
    /// In old versions the left side had a separate path of one step, and the right side was a variable or a constant.
    void ReadOldForm(NodeFields &fields, u32 version) const
    {
        NameHash step = 0, rightStep = 0;
        bool isVariable = false;
        NodeParameter variable;
        TypedValue constant;
        version == 3 ? fields(mLeft, mRight) : fields.ReadVariable(mLeft);
        fields.Unused(version == 3 ? 8 : 0);
        fields(step, mOperator, isVariable);
        fields.ReadVariable(variable);
        fields(rightStep);
        version == 1 ? ReadLegacyTypedValue(fields.GetStream(), constant)
                     : ReadTypedValue(fields.GetStream(), constant);
        fields.Edit(mLeft).SetParameterPathStep(0, step);
        if (version < 3)
        {
            variable.SetParameterPathStep(0, rightStep);
            fields.Set(mRight, isVariable ? variable : NodeParameter(constant));
        }
    }

    NodeParameter mLeft;
    Operator mOperator{};
    NodeParameter mRight;
};

/// Sets outOrder to -1, 0 or 1. Returns false if the values have no order.
bool OrderValues(const TypedValue &left, const TypedValue &right, i32 &outOrder)
{
    const auto order = [&](auto a, auto b)
    {
        outOrder = (a > b) - (a < b);
        return true;
    };
    i32 a = 0, b = 0;
    f32 x = 0, y = 0;
    i16 s = 0, t = 0;
    u8 p = 0, q = 0;
    if (left.GetFloatValue(x) && right.GetFloatValue(y))
    {
        return order(x, y);
    }
    if (left.GetIntValue(a) && right.GetIntValue(b))
    {
        return order(a, b);
    }
    if (left.GetShortValue(s) && right.GetShortValue(t))
    {
        return order(u16(s), u16(t));
    }
    return left.GetByteValue(p) && right.GetByteValue(q) && order(p, q);
}

/// Returns false if the values can't be compared.
bool AreSame(const TypedValue &left, const TypedValue &right, bool &outAnswer)
{
    if (left.TypeCode() != right.TypeCode())
    {
        return false;
    }
    f32 x = 0, y = 0;
    Vector3 a, b;
    switch (left.TypeCode())
    {
    case ValueKind::Float:
        left.GetFloatValue(x);
        right.GetFloatValue(y);
        outAnswer = __builtin_fabsf(x - y) < kSameNumber;
        return true;
    case ValueKind::Vector3:
        left.GetVector3Value(a);
        right.GetVector3Value(b);
        outAnswer = Dot3(a - b, a - b) < kSamePlace;
        return true;
    case ValueKind::Int:
    case ValueKind::Short:
    case ValueKind::Byte:
    case ValueKind::EntityId:
    case ValueKind::EntityRef:
    case ValueKind::Enum:
        outAnswer = left.Equals(right);
        return true;
    default:
        return false;
    }
}

class CompareCondition final : public TaskWithState<ConditionTask, kId, 4>
{
public:
    using TaskWithState::TaskWithState;

    bool Test(Occasion) override
    {
        bool answer = false;
        if (!Compare(answer))
        {
            SetFailed(true);
            return false;
        }
        return answer;
    }

private:
    /// Returns false if the values don't suit the operator.
    bool Compare(bool &outAnswer)
    {
        const auto *node = GetNode<CompareConditionNode>();
        TypedValue left, right;
        if (!node || !EvaluateParameter(node->mLeft, *this, left))
        {
            return false;
        }
        EntityRefValue entity;
        switch (node->mOperator)
        {
        case Operator::IsSomebody:
        case Operator::IsNobody:
            outAnswer = left.GetEntityRefValue(entity) &&
                        (entity.mEntity == kNoEntity) == (node->mOperator == Operator::IsNobody);
            return left.TypeCode() == ValueKind::EntityRef;
        case Operator::IsTrue:
            return left.GetBoolValue(outAnswer);
        case Operator::IsFalse:
            outAnswer = left.GetBoolValue(outAnswer) && !outAnswer;
            return left.TypeCode() == ValueKind::Bool;
        default:
            return EvaluateParameter(node->mRight, *this, right) &&
                   CompareBoth(node->mOperator, left, right, outAnswer);
        }
    }

    static bool CompareBoth(Operator question, const TypedValue &left, const TypedValue &right, bool &outAnswer)
    {
        if (question == Operator::Equal || question == Operator::Different)
        {
            const bool canCompare = AreSame(left, right, outAnswer);
            outAnswer = outAnswer == (question == Operator::Equal);
            return canCompare;
        }
        i32 order;
        if (!OrderValues(left, right, order))
        {
            return false;
        }
        outAnswer = question == Operator::Less             ? order < 0
                    : question == Operator::LessOrEqual    ? order <= 0
                    : question == Operator::GreaterOrEqual ? order >= 0
                                                           : order > 0;
        return question <= Operator::Different && question >= Operator::Less;
    }
};
}

const NodeType kCompareNodeType{
    kId, MakeNode<CompareConditionNode>, MakeTask<CompareCondition>(), MakeTask<CompareCondition>()};
}
