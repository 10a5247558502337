#pragma once

// Conditions in GUI data: comparisons with console variables and the output of commands.

#include "core/containers/dynamic_array.h"
#include "gui/core/bindings.h"

namespace Kovra
{
enum class GUICompare : u32
{
    Equal = 1,
    Greater,
    GreaterOrEqual,
    Less,
    LessOrEqual,
    NotEqual // any other number is always true
};

template <typename Value>
bool CompareValues(GUICompare compare, Value value, Value operand)
{
    switch (compare)
    {
    case GUICompare::Equal:
        return value == operand;
    case GUICompare::Greater:
        return value > operand;
    case GUICompare::GreaterOrEqual:
        return value >= operand;
    case GUICompare::Less:
        return value < operand;
    case GUICompare::LessOrEqual:
        return value <= operand;
    case GUICompare::NotEqual:
        return value != operand;
    }
    return true;
}

/// Compares a variable, or without one the output of a command, with a value given as text.
struct GUICondition
{
    GUICommandBinding mCommand;
    GUIVariableRef mVariable;
    DynamicString mCompareText;
    GUICompare mCompare = GUICompare::Equal;
};

/// Returns true if the variable doesn't exist or the text isn't a value of its type, false if the command doesn't
/// exist.
bool EvaluateCondition(const GUICondition &condition);

struct GUIConditionList
{
    enum class Mode : u32
    {
        All,
        Any,
        Odd // an odd number of them
    };

    DynamicArray<GUICondition> mConditions;
    Mode mMode = Mode::All;
    bool mDisabled = false; // always false; set by widgets, not stored
};

/// Returns true for an empty list.
bool EvaluateConditionList(const GUIConditionList &list);

void CopyConditionList(GUIConditionList &list, const GUIConditionList &source);
void TransferFields(RecordFields &fields, const GUICondition &condition);
void TransferFields(RecordFields &fields, const GUIConditionList &list);
}
