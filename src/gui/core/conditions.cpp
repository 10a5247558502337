#include "gui/core/conditions.h"

#include "core/console/argument.h"
#include "core/streams/primitives.h"
#include "core/text/name_hash.h"
#include "core/text/parse.h"
#include "gui/core/object_records.h"

namespace Kovra
{
static bool CompareInteger(const GUICondition &condition, i32 value)
{
    const char *text = condition.mCompareText.GetText();
    i32 operand = 0;
    if (!ParseInt(text, operand))
    {
        // A word stands for the number that code keeps for it.
        operand = static_cast<i32>(HashName(text));
        if (operand == 0)
        {
            return true;
        }
    }
    return CompareValues(condition.mCompare, value, operand);
}

static bool CompareVariable(const GUICondition &condition, const Var &variable)
{
    const char *text = condition.mCompareText.GetText();
    bool truth = false;
    f32 number = 0;
    switch (variable.mType)
    {
    case Var::Type::Bool:
        return !text || !ParseConsoleBool(text, truth) ||
               CompareValues(condition.mCompare, *variable.mStorage.mBool, truth);
    case Var::Type::Int:
        return CompareInteger(condition, *variable.mStorage.mInt);
    case Var::Type::Float:
        return !ParseFloat(text, number) || CompareValues(condition.mCompare, *variable.mStorage.mFloat, number);
    case Var::Type::String:
    case Var::Type::Invalid:
        break;
    }
    return true;
}

/// Compares both as booleans if possible, else as integers, else as floats.
static bool CompareAnswer(const GUICondition &condition, const char16_t *answer)
{
    const char *text = condition.mCompareText.GetText();
    if (!text)
    {
        return true;
    }
    bool truths[2];
    if (ParseConsoleBool(answer, truths[0]) && ParseConsoleBool(text, truths[1]))
    {
        return CompareValues(condition.mCompare, truths[0], truths[1]);
    }
    i32 integers[2];
    if (ParseInt(answer, integers[0]) && ParseInt(text, integers[1]))
    {
        return CompareValues(condition.mCompare, integers[0], integers[1]);
    }
    f32 numbers[2];
    if (ParseFloat(answer, numbers[0]) && ParseFloat(text, numbers[1]))
    {
        return CompareValues(condition.mCompare, numbers[0], numbers[1]);
    }
    return true;
}

bool EvaluateCondition(const GUICondition &condition)
{
    if (condition.mVariable.IsBound())
    {
        const Var *variable = condition.mVariable.ResolveVariable();
        return !variable || CompareVariable(condition, *variable);
    }
    if (condition.mCommand.mKey == 0)
    {
        return true;
    }
    CommandAnswer answer;
    if (!RunForAnswer(condition.mCommand, nullptr, answer))
    {
        return false;
    }
    // Some commands print nothing and answer by their result.
    return CompareAnswer(condition, answer.mText[0] ? answer.mText : answer.mSucceeded ? u"1" : u"0");
}

bool EvaluateConditionList(const GUIConditionList &list)
{
    if (list.mDisabled)
    {
        return false;
    }
    bool isOdd = false;
    for (const GUICondition &condition : list.mConditions)
    {
        const bool isNamed = condition.mVariable.IsBound() || condition.mCommand.mKey != 0;
        const bool holds = EvaluateCondition(condition);
        if (list.mMode == GUIConditionList::Mode::All && !holds)
        {
            return false;
        }
        if (list.mMode == GUIConditionList::Mode::Any && holds)
        {
            return true;
        }
        isOdd ^= isNamed && holds;
    }
    switch (list.mMode)
    {
    case GUIConditionList::Mode::Any:
        return list.mConditions.IsEmpty();
    case GUIConditionList::Mode::Odd:
        return isOdd || list.mConditions.IsEmpty();
    default:
        return true;
    }
}

void CopyConditionList(GUIConditionList &list, const GUIConditionList &source)
{
    if (&list == &source)
    {
        return;
    }
    list.mConditions.ClearBuffer();
    list.mMode = source.mMode;
    list.mDisabled = source.mDisabled;
    if (!source.mConditions.IsEmpty() && list.mConditions.ReserveArray(source.mConditions.GetCount()))
    {
        for (const GUICondition &condition : source.mConditions)
        {
            GUICondition copy;
            CopyBinding(copy.mCommand, condition.mCommand);
            copy.mVariable.CopyVariableRef(condition.mVariable);
            copy.mCompareText.AssignText(condition.mCompareText.GetText());
            copy.mCompare = condition.mCompare;
            list.mConditions.AppendToArray(std::move(copy));
        }
    }
}

void TransferFields(RecordFields &fields, const GUICondition &condition)
{
    const u32 version = fields.Version(1);
    fields(condition.mVariable);
    fields.If(version >= 1, condition.mCommand);
    fields(condition.mCompareText, condition.mCompare);
}

void TransferFields(RecordFields &fields, const GUIConditionList &list)
{
    fields.Version(1);
    fields(list.mMode, list.mConditions);
}
}
