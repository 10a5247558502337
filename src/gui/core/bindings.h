#pragma once

// How GUI data reaches the game: it names console commands, which answer by printing, and console variables.
// A command is a GUICommandBinding (core/console/run.h) and runs through RunGUICommand or, for its answer,
// RunForAnswer.

#include "core/console/registry.h"
#include "core/console/run.h"

namespace Kovra
{
class GUIObject;
class Stream;

void SetBindingName(GUICommandBinding &binding, const char *name);
void CopyBinding(GUICommandBinding &binding, const GUICommandBinding &source);
void ReadCommandBinding(Stream &stream, GUICommandBinding &binding);
void WriteCommandBinding(Stream &stream, const GUICommandBinding &binding);

/// A console variable that data names. It may come and go at any time.
class GUIVariableRef
{
public:
    void SetBindingName(const char *name);
    void CopyVariableRef(const GUIVariableRef &source) { SetBindingName(source.mName.GetText()); }

    const char *GetName() const { return mName.GetText(); }
    bool IsBound() const { return mKey != 0; }

    /// Null while there is none.
    const Var *ResolveVariable() const;

    // 0, false or null for a variable that is missing or of another type.
    bool GetBoundBool() const;
    i32 GetBoundInt() const;
    f32 GetBoundFloat() const;
    const char16_t *GetBoundText() const;

    /// A number or truth value of any type as a number, and its limits. False for other variables.
    bool GetBoundNumber(f32 &outValue, f32 &outMinimum, f32 &outMaximum) const;

    // Through the console, which checks range and length. Nothing without a name.
    void WriteBoundBool(bool value) const;
    void WriteBoundInt(i32 value) const;
    void WriteBoundFloat(f32 value) const;
    void WriteBoundText(const char16_t *text) const;

    void ReadVariableBinding(Stream &stream);
    void WriteVariableBinding(Stream &stream) const;

private:
    const Var *ResolveTyped(Var::Type type) const;

    DynamicString mName;
    NameHash mKey = 0;
    mutable u32 mGeneration = 0; // of the console's registry, when mVariable was looked up
    mutable const Var *mVariable = nullptr;
};

/// What a command printed, up to 255 characters.
struct CommandAnswer
{
    char16_t mText[256] = {};
    bool mSucceeded = false; // the command's result
};

/// False when there is no such command.
bool RunForAnswer(const GUICommandBinding &binding, const char *argument, CommandAnswer &outAnswer);

/// Commands that fill an object and that show or hide it. They get their number as argument, unless data gives another:
/// lists set it to the row.
struct GUIObjectCommands
{
    GUICommandBinding mPopulate;
    GUICommandBinding mVisibility;
    u32 mPopulateNumber = 0;
    u32 mVisibilityNumber = 0;
    bool mPopulateRan = false; // with success, at the last update
};

void CopyObjectCommands(GUIObjectCommands &commands, const GUIObjectCommands &source);
void ReadObjectCommands(Stream &stream, GUIObjectCommands &commands);
void WriteObjectCommands(Stream &stream, const GUIObjectCommands &commands);

/// The object that a running command fills: what populate callbacks write to. Null outside of commands.
GUIObject *GetPopulateTarget();

/// Another target while it lives.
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
