#include "entity/classes/logic/flow_graph_operators.h"

#include "core/maths/random.h"
#include "core/maths/scalar.h"
#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"
#include "entity/classes/logic/flow_graph_properties.h"

#include <cmath>

namespace Kovra
{
namespace
{
constexpr u32 kMostArguments = 3;

/// Computes a result from as many arguments as the operator has inputs.
using OperatorFunction = bool (*)(const TypedValue *arguments, TypedValue &outValue);
}

struct FlowOperatorType
{
    u32 mKind; // in data
    const char *mName;
    u8 mInputCount;
    OperatorFunction mFunction;
    FlowGraphOperator *(*mCreate)() = nullptr; // null: a FunctionOperator
};

// Functions. A number is an int or a float.

static bool ReadNumbers(const TypedValue *values, f32 *outNumbers, u32 count)
{
    for (u32 i = 0; i < count; ++i)
    {
        i32 integer;
        if (values[i].GetIntValue(integer))
        {
            outNumbers[i] = static_cast<f32>(integer);
        }
        else if (!values[i].GetFloatValue(outNumbers[i]))
        {
            return false;
        }
    }
    return true;
}

static bool ReadVectors(const TypedValue *values, Vector3 *outVectors, u32 count)
{
    for (u32 i = 0; i < count; ++i)
    {
        if (!values[i].GetVector3Value(outVectors[i]))
        {
            return false;
        }
    }
    return true;
}

static bool ToFloat(const TypedValue *arguments, TypedValue &outValue)
{
    f32 number;
    const bool isNumber = ReadNumbers(arguments, &number, 1);
    if (isNumber)
    {
        outValue.AssignFloatValue(number);
    }
    return isNumber;
}

/// Operator that computes a number from vectors.
template <u32 Count, f32 (*Function)(const Vector3 *vectors)>
static bool Measure(const TypedValue *arguments, TypedValue &outValue)
{
    Vector3 vectors[Count];
    if (!ReadVectors(arguments, vectors, Count))
    {
        return false;
    }
    outValue.AssignFloatValue(Function(vectors));
    return true;
}

static f32 GetLength(const Vector3 *vectors)
{
    return Length3(vectors[0]);
}

static f32 GetDistance(const Vector3 *vectors)
{
    return Length3(vectors[0] - vectors[1]);
}

static f32 GetAngleInDegrees(const Vector3 *vectors)
{
    const f32 cosine = Dot3(Normalised(vectors[0]), Normalised(vectors[1]));
    return std::acos(ClampValue(cosine, -1, 1)) * (180 / kPi);
}

static bool Normalise(const TypedValue *arguments, TypedValue &outValue)
{
    Vector3 vector;
    const bool isVector = ReadVectors(arguments, &vector, 1);
    if (isVector)
    {
        outValue.AssignVector3Value(Normalised(vector));
    }
    return isVector;
}

static bool MakeVector(const TypedValue *arguments, TypedValue &outValue)
{
    f32 numbers[3];
    const bool areNumbers = ReadNumbers(arguments, numbers, 3);
    if (areNumbers)
    {
        outValue.AssignVector3Value({numbers[0], numbers[1], numbers[2]});
    }
    return areNumbers;
}

static bool RandomRange(const TypedValue *arguments, TypedValue &outValue)
{
    f32 numbers[2];
    if (!ReadNumbers(arguments, numbers, 2))
    {
        return false;
    }
    const bool isOrdered = numbers[0] <= numbers[1];
    outValue.AssignFloatValue(RandomFloatInRange(numbers[!isOrdered], numbers[isOrdered]));
    return true;
}

static bool Not(const TypedValue *arguments, TypedValue &outValue)
{
    bool value;
    const bool isBool = arguments[0].GetBoolValue(value);
    if (isBool)
    {
        outValue.AssignBoolValue(!value);
    }
    return isBool;
}

template <bool (*Function)(bool a, bool b)>
static bool Combine(const TypedValue *arguments, TypedValue &outValue)
{
    bool a, b;
    if (!arguments[0].GetBoolValue(a) || !arguments[1].GetBoolValue(b))
    {
        return false;
    }
    outValue.AssignBoolValue(Function(a, b));
    return true;
}

/// Adds or subtracts two vectors or two numbers.
template <i32 Sign>
static bool Sum(const TypedValue *arguments, TypedValue &outValue)
{
    Vector3 vectors[2];
    f32 numbers[2];
    if (ReadVectors(arguments, vectors, 2))
    {
        outValue.AssignVector3Value(vectors[0] + vectors[1] * Sign);
        return true;
    }
    if (ReadNumbers(arguments, numbers, 2))
    {
        outValue.AssignFloatValue(numbers[0] + numbers[1] * Sign);
        return true;
    }
    return false;
}

/// The product of two vectors is their dot product.
static bool Multiply(const TypedValue *arguments, TypedValue &outValue)
{
    Vector3 vectors[2];
    f32 numbers[2];
    const bool areVectors[2] = {arguments[0].GetVector3Value(vectors[0]), arguments[1].GetVector3Value(vectors[1])};
    if (areVectors[0] && areVectors[1])
    {
        outValue.AssignFloatValue(Dot3(vectors[0], vectors[1]));
        return true;
    }
    if (areVectors[0] || areVectors[1])
    {
        const u32 vector = areVectors[1];
        if (!ReadNumbers(&arguments[1 - vector], numbers, 1))
        {
            return false;
        }
        outValue.AssignVector3Value(vectors[vector] * numbers[0]);
        return true;
    }
    if (!ReadNumbers(arguments, numbers, 2))
    {
        return false;
    }
    outValue.AssignFloatValue(numbers[0] * numbers[1]);
    return true;
}

static bool Divide(const TypedValue *arguments, TypedValue &outValue)
{
    Vector3 vector;
    f32 number, divisor;
    if (!ReadNumbers(&arguments[1], &divisor, 1) || divisor == 0)
    {
        return false;
    }
    if (arguments[0].GetVector3Value(vector))
    {
        outValue.AssignVector3Value(vector / divisor);
        return true;
    }
    if (!ReadNumbers(arguments, &number, 1))
    {
        return false;
    }
    outValue.AssignFloatValue(number / divisor);
    return true;
}

template <bool Equal>
static bool CompareValues(const TypedValue *arguments, TypedValue &outValue)
{
    outValue.AssignBoolValue(arguments[0].Equals(arguments[1]) == Equal);
    return true;
}

template <bool (*Function)(f32 a, f32 b)>
static bool CompareNumbers(const TypedValue *arguments, TypedValue &outValue)
{
    f32 numbers[2];
    if (!ReadNumbers(arguments, numbers, 2))
    {
        return false;
    }
    outValue.AssignBoolValue(Function(numbers[0], numbers[1]));
    return true;
}

// Operators that are more than a function of their inputs

namespace
{
class FunctionOperator : public FlowGraphOperator
{
public:
    bool Evaluate(TypedValue &outValue, const FlowGraphContext &context) const override
    {
        TypedValue arguments[kMostArguments];
        for (u32 i = 0; i < GetType().mInputCount; ++i)
        {
            if (!EvaluateInput(i, arguments[i], context))
            {
                return false;
            }
        }
        return GetType().mFunction(arguments, outValue);
    }
};

/// The second or the third input, as the first one says. The other isn't evaluated.
class SelectOperator : public FlowGraphOperator
{
public:
    bool Evaluate(TypedValue &outValue, const FlowGraphContext &context) const override
    {
        TypedValue choice;
        bool isFirst;
        return EvaluateInput(0, choice, context) && choice.GetBoolValue(isFirst) &&
               EvaluateInput(isFirst ? 1 : 2, outValue, context);
    }
};

/// Stores the second input where the first one would take its value from, and gives no value itself.
class AssignOperator : public FlowGraphOperator
{
public:
    bool Evaluate(TypedValue &, const FlowGraphContext &context) const override
    {
        TypedValue value;
        return EvaluateInput(1, value, context) && GetInputs()[0]->AssignTo(value, context);
    }
};

class NullOperator : public FlowGraphOperator
{
public:
    bool Evaluate(TypedValue &, const FlowGraphContext &) const override { return false; }
    bool IsValid() const override { return false; }
};

class ConstantOperator : public FlowGraphOperator
{
public:
    bool Evaluate(TypedValue &outValue, const FlowGraphContext &) const override
    {
        outValue = mValue;
        return true;
    }
    bool IsValid() const override { return !mValue.IsEmpty(); }
    void TransferFields(RecordFields &fields) const override
    {
        FlowGraphOperator::TransferFields(fields);
        fields(mValue);
    }

private:
    TypedValue mValue;
};
}

static constexpr FlowOperatorType kOperatorTypes[] = {
    {0x47C9BEDA, "ToFloat", 1, ToFloat},
    {0x7C5AC53B, "AngleBetween", 2, Measure<2, GetAngleInDegrees>},
    {0x8B1D068D, "Distance", 2, Measure<2, GetDistance>},
    {0x21477B7E, "Length", 1, Measure<1, GetLength>},
    {0xD19E369C, "Normalise", 1, Normalise},
    {0x325321DB, "MakeVector", 3, MakeVector},
    {0x2B4C255B, "RandomRange", 2, RandomRange},
    {0x47C9F13B, "Not", 1, Not},
    {0x47C9C03F, "And", 2, Combine<[](bool a, bool b) { return a && b; }>},
    {0x44615A7B, "Or", 2, Combine<[](bool a, bool b) { return a || b; }>},
    {0x47C9BF09, "Add", 2, Sum<1>},
    {0xFF1E95AC, "Subtract", 2, Sum<-1>},
    {0xA0E420BC, "Multiply", 2, Multiply},
    {0x13DCBD11, "Divide", 2, Divide},
    {0xF7D13A10, "Equal", 2, CompareValues<true>},
    {0x5B85F9CB, "NotEqual", 2, CompareValues<false>},
    {0x29228B03, "Greater", 2, CompareNumbers<[](f32 a, f32 b) { return b < a; }>},
    {0x9B497C82, "GreaterOrEqual", 2, CompareNumbers<[](f32 a, f32 b) { return b <= a; }>},
    {0xF687F552, "Less", 2, CompareNumbers<[](f32 a, f32 b) { return a < b; }>},
    {0xB083AF91, "LessOrEqual", 2, CompareNumbers<[](f32 a, f32 b) { return a <= b; }>},

    {0xAF151543, "Select", 3, nullptr, CreateOperator<SelectOperator>},
    {0x0F49C187, "Assign", 2, nullptr, CreateOperator<AssignOperator>},

    {0x7C67DDBC, "Null", 0, nullptr, CreateOperator<NullOperator>},
    {0x58135E3C, "Constant", 0, nullptr, CreateOperator<ConstantOperator>},
    {0x1008691B, "Variable", 0, nullptr, CreateVariableOperator},
    {0x3EB9586D, "EntityProperty", 0, nullptr, CreateEntityPropertyOperator},
    {0x09885F67, "BlueprintAttribute", 0, nullptr, CreateBlueprintAttributeOperator},
};

FlowGraphOperator *CreateFlowGraphOperator(u32 kind)
{
    for (const FlowOperatorType &type : kOperatorTypes)
    {
        if (type.mKind == kind)
        {
            FlowGraphOperator *created = type.mCreate ? type.mCreate() : CreateOperator<FunctionOperator>();
            if (created)
            {
                created->mType = &type;
            }
            return created;
        }
    }
    return nullptr;
}

FlowGraphOperator::~FlowGraphOperator()
{
    for (FlowGraphOperator *input : mInputs)
    {
        delete input;
    }
}

bool FlowGraphOperator::EvaluateInput(u32 index, TypedValue &outValue, const FlowGraphContext &context) const
{
    return index < mInputs.GetCount() && mInputs[index]->Evaluate(outValue, context);
}

bool FlowGraphOperator::IsValid() const
{
    for (const FlowGraphOperator *input : mInputs)
    {
        if (!input->IsValid())
        {
            return false;
        }
    }
    return true;
}

void FlowGraphOperator::TransferFields(RecordFields &fields) const
{
    fields.Unused(4); // a version that never mattered
}

void FlowGraphOperator::TransferTree(RecordFields &fields, FlowGraphOperator *const &root)
{
    RecordScope scope(fields.GetStream());
    const u32 kind = fields.Value(root ? root->mType->mKind : 0);
    if (fields.IsReading())
    {
        fields.Edit(root) = CreateFlowGraphOperator(kind);
    }
    if (!root)
    {
        return fields.Fail("an expression has an unknown operator");
    }
    fields(*root);
    fields.List(root->mInputs, [&](FlowGraphOperator *const &input) { TransferTree(fields, input); });
}

bool OperatorSlot::IsTrue(const FlowGraphContext &context) const
{
    TypedValue result;
    bool isTrue = false;
    return Evaluate(result, context) && result.GetBoolValue(isTrue) && isTrue;
}

void OperatorSlot::TransferFields(RecordFields &fields) const
{
    fields.Expect(0);
    if (fields.IsReading())
    {
        delete std::exchange(fields.Edit(mRoot), nullptr);
    }
    if (fields.Value(mRoot != nullptr))
    {
        FlowGraphOperator::TransferTree(fields, mRoot);
    }
    fields.Unused(4);
    if (fields.IsReading() && fields.HasFailed())
    {
        delete std::exchange(fields.Edit(mRoot), nullptr); // it may lack inputs
    }
}

bool CopyOptionalObject(OperatorSlot &destination, const OperatorSlot &source)
{
    MemoryStream stream;
    WriteRecord(stream, source);
    stream.SetPosition(0);
    OperatorSlot copy;
    ReadRecord(stream, copy);
    if (stream.HasFailed())
    {
        return false;
    }
    destination = std::move(copy);
    return true;
}
}
