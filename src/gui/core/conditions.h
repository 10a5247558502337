#pragma once

// Comparisons with console variables and commands, on which data makes things depend.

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
    NotEqual // any other number always holds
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

/// A variable, or without one what a command answers, against a value given as text.
struct GUICondition
{
    GUICommandBinding mCommand;
    GUIVariableRef mVariable;
    DynamicString mCompareText;
    GUICompare mCompare = GUICompare::Equal;
};

/// True for a variable that doesn't exist and for a text that isn't a value of its type, false for a missing command.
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
    bool mDisabled = false; // never holds; set by widgets, not stored
};

/// An empty list holds.
bool EvaluateConditionList(const GUIConditionList &list);

void CopyConditionList(GUIConditionList &list, const GUIConditionList &source);
void ReadCondition(Stream &stream, GUICondition &condition);
void ReadConditionList(Stream &stream, GUIConditionList &list);
void WriteConditionList(Stream &stream, const GUIConditionList &list);
}
