#include "gui/core/bindings.h"

#include "core/streams/primitives.h"
#include "core/text/name_hash.h"
#include "core/text/wide_text.h"
#include "gui/core/object_records.h"

namespace Kovra
{
void SetBindingName(GUICommandBinding &binding, const char *name)
{
    binding.mName.AssignText(name);
    binding.mKey = HashName(name);
}

void CopyBinding(GUICommandBinding &binding, const GUICommandBinding &source)
{
    if (&binding != &source)
    {
        SetBindingName(binding, source.mName.GetText());
        binding.mDefaultArgument.AssignText(source.mDefaultArgument.GetText());
    }
}

void TransferFields(RecordFields &fields, const GUICommandBinding &binding)
{
    fields.Version(0);
    fields(binding.mName, binding.mDefaultArgument);
    fields.Set(binding.mKey, HashName(binding.mName.GetText()));
}

void GUIVariableRef::SetBindingName(const char *name)
{
    mName.AssignText(name);
    mKey = HashName(name);
    mVariable = nullptr;
}

const Var *GUIVariableRef::ResolveVariable() const
{
    const u32 generation = GetConsoleRegistryGeneration();
    if (mKey != 0 && (!mVariable || mGeneration != generation))
    {
        mVariable = FindConsoleVariableByHash(mKey);
        mGeneration = generation;
    }
    return mVariable;
}

const Var *GUIVariableRef::ResolveTyped(Var::Type type) const
{
    const Var *variable = ResolveVariable();
    return variable && variable->mType == type ? variable : nullptr;
}

bool GUIVariableRef::GetBoundBool() const
{
    const Var *variable = ResolveTyped(Var::Type::Bool);
    return variable && *variable->mStorage.mBool;
}

i32 GUIVariableRef::GetBoundInt() const
{
    const Var *variable = ResolveTyped(Var::Type::Int);
    return variable ? *variable->mStorage.mInt : 0;
}

f32 GUIVariableRef::GetBoundFloat() const
{
    const Var *variable = ResolveTyped(Var::Type::Float);
    return variable ? *variable->mStorage.mFloat : 0;
}

const char16_t *GUIVariableRef::GetBoundText() const
{
    const Var *variable = ResolveTyped(Var::Type::String);
    return variable ? variable->mStorage.mString : nullptr;
}

bool GUIVariableRef::GetBoundNumber(f32 &outValue, f32 &outMinimum, f32 &outMaximum) const
{
    const Var *variable = ResolveVariable();
    switch (variable ? variable->mType : Var::Type::Invalid)
    {
    case Var::Type::Bool:
        outValue = *variable->mStorage.mBool ? 1.0f : 0.0f;
        outMinimum = 0;
        outMaximum = 1;
        return true;
    case Var::Type::Int:
        outValue = static_cast<f32>(*variable->mStorage.mInt);
        outMinimum = static_cast<f32>(variable->mMinimum.mInt);
        outMaximum = static_cast<f32>(variable->mMaximum.mInt);
        return true;
    case Var::Type::Float:
        outValue = *variable->mStorage.mFloat;
        outMinimum = variable->mMinimum.mFloat;
        outMaximum = variable->mMaximum.mFloat;
        return true;
    case Var::Type::String:
    case Var::Type::Invalid:
        break;
    }
    return false;
}

void GUIVariableRef::WriteBoundText(const char16_t *text) const
{
    if (const Var *variable = ResolveTyped(Var::Type::String); variable && !variable->mReadOnly)
    {
        StoreConsoleString(*variable, text, GetWideTextLength(text)); // a player's own words keep their quotes
    }
    else if (mKey != 0)
    {
        char16_t name[128];
        WidenText(name, mName.GetText(), 128);
        SetConsoleVariableFromText(name, text);
    }
}

void GUIVariableRef::WriteBoundBool(bool value) const
{
    WriteBoundText(value ? u"1" : u"0");
}

void GUIVariableRef::WriteBoundInt(i32 value) const
{
    char16_t text[16];
    FormatWideString(text, 16, u"%d", value);
    WriteBoundText(text);
}

void GUIVariableRef::WriteBoundFloat(f32 value) const
{
    char16_t text[64];
    FormatWideString(text, 64, u"%f", value);
    WriteBoundText(text);
}

void GUIVariableRef::TransferFields(RecordFields &fields) const
{
    fields.Version(0);
    fields(mName);
    fields.Set(mKey, HashName(mName.GetText()));
    fields.Set(mVariable, nullptr);
}

// A command may run others for their answers.
static CommandAnswer *sAnswer;

bool RunForAnswer(const GUICommandBinding &binding, const char *argument, CommandAnswer &outAnswer)
{
    if (!FindConsoleCommandByHash(binding.mKey))
    {
        return false;
    }
    CommandAnswer *outer = sAnswer;
    sAnswer = &outAnswer;
    outAnswer.mText[0] = 0;
    outAnswer.mSucceeded = RunGUICommand(binding,
                                         argument,
                                         [](const char16_t *line)
                                         {
                                             CopyWideStringBounded(sAnswer->mText, line, 256);
                                             return true;
                                         });
    sAnswer = outer;
    return true;
}

void CopyObjectCommands(GUIObjectCommands &commands, const GUIObjectCommands &source)
{
    CopyBinding(commands.mPopulate, source.mPopulate);
    CopyBinding(commands.mVisibility, source.mVisibility);
    commands.mPopulateNumber = source.mPopulateNumber;
    commands.mVisibilityNumber = source.mVisibilityNumber;
}

void TransferFields(RecordFields &fields, const GUIObjectCommands &commands)
{
    fields(commands.mPopulate, commands.mVisibility, commands.mPopulateNumber, commands.mVisibilityNumber);
}

static GUIObject *sPopulateTarget;

GUIObject *GetPopulateTarget()
{
    return sPopulateTarget;
}

PopulateTargetScope::PopulateTargetScope(GUIObject *target) : mBefore(sPopulateTarget)
{
    sPopulateTarget = target;
}

PopulateTargetScope::~PopulateTargetScope()
{
    sPopulateTarget = mBefore;
}
}
