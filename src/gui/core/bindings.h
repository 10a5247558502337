#pragma once

// How GUI data reaches the game: it names console commands, which answer by printing, and console variables.
// A command is a GUICommandBinding (core/console/run.h) and runs through RunGUICommand or, for its answer,
// RunForAnswer.

#include "core/console/registry.h"
#include "core/console/run.h"

namespace Kovra
{
class GUIObject;
class RecordFields;
class Stream;

void SetBindingName(GUICommandBinding &binding, const char *name);
void CopyBinding(GUICommandBinding &binding, const GUICommandBinding &source);
void TransferFields(RecordFields &fields, const GUICommandBinding &binding);

/// A console variable that data names. It may be added or removed at any time.
class GUIVariableRef
{
public:
    void SetBindingName(const char *name);
    void CopyVariableRef(const GUIVariableRef &source) { SetBindingName(source.mName.GetText()); }

    const char *GetName() const { return mName.GetText(); }
    bool IsBound() const { return mKey != 0; }

    /// Returns null if there is no such variable.
    const Var *ResolveVariable() const;

    // Return 0, false or null if the variable is missing or of another type.
    bool GetBoundBool() const;
    i32 GetBoundInt() const;
    f32 GetBoundFloat() const;
    const char16_t *GetBoundText() const;

    /// Gets any number or truth value as a float, with its limits. Returns false for other variables.
    bool GetBoundNumber(f32 &outValue, f32 &outMinimum, f32 &outMaximum) const;

    // Write through the console, which checks range and length. Do nothing without a name.
    void WriteBoundBool(bool value) const;
    void WriteBoundInt(i32 value) const;
    void WriteBoundFloat(f32 value) const;
    void WriteBoundText(const char16_t *text) const;

    void TransferFields(RecordFields &fields) const;

private:
    const Var *ResolveTyped(Var::Type type) const;

    DynamicString mName;
    NameHash mKey = 0;
    mutable u32 mGeneration = 0; // of the console's registry, when mVariable was looked up
    mutable const Var *mVariable = nullptr;
};

/// A command's output, up to 255 characters.
struct CommandAnswer
{
    char16_t mText[256] = {};
    bool mSucceeded = false; // the command's result
};

/// Returns false if there is no such command.
bool RunForAnswer(const GUICommandBinding &binding, const char *argument, CommandAnswer &outAnswer);

/// Commands that fill an object and that show or hide it. Their argument is the number below, unless data sets another;
/// lists set the number to the row.
struct GUIObjectCommands
{
    GUICommandBinding mPopulate;
    GUICommandBinding mVisibility;
    u32 mPopulateNumber = 0;
    u32 mVisibilityNumber = 0;
    bool mPopulateRan = false; // the last update ran it successfully
};

void CopyObjectCommands(GUIObjectCommands &commands, const GUIObjectCommands &source);
void TransferFields(RecordFields &fields, const GUIObjectCommands &commands);

/// Returns the object that the running command fills, for populate callbacks to write to. Null outside of commands.
GUIObject *GetPopulateTarget();

/// Overrides the populate target for the lifetime of this object.
class PopulateTargetScope
{
public:
    explicit PopulateTargetScope(GUIObject *target);
    ~PopulateTargetScope();
    PopulateTargetScope(const PopulateTargetScope &) = delete;
    PopulateTargetScope &operator=(const PopulateTargetScope &) = delete;

private:
    GUIObject *mBefore;
};
}
