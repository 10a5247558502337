#pragma once

// Every command and variable of the program has a dotted name here: "Core.StartGame", "Render.Enable.SSAO". Names are
// registered by their subsystem's start-up step, after InitConsole; letter case doesn't count, and a name is taken
// once.
//
//     static bool sShowPaths = false;
//     RegisterBoolVariable(u"AI.ShowPaths", &sShowPaths);
//     RegisterIntCommand(u"AI.Spawn", [](i32 count, bool noArgument, bool showHelp) { ... });
//
// The loader thread may look names up and register them. Commands run and names go on the main thread only.

#include "core/types.h"

namespace Kovra
{
class ReentrantLock;

/// Who may use a name from a typed line. Program code and the GUI reach every name.
enum ConsolePermission : i32
{
    kConsoleInputLine = 1, // also listed and completed
    kConsoleRestrictedLine = 4,
    kConsoleDefault = 6,
    kConsoleEveryone = -1,
};

/// Names that its thread registers while it lives get this permission. Scopes nest.
class ConsolePermissionScope
{
public:
    explicit ConsolePermissionScope(i32 permission);
    ~ConsolePermissionScope();
    ConsolePermissionScope(const ConsolePermissionScope &) = delete;
    ConsolePermissionScope &operator=(const ConsolePermissionScope &) = delete;

private:
    i32 mBefore;
};

/// What a command calls. noArgument: the line had none, the value is then 0 or "". showHelp: only print how to use it.
union ConsoleFunction
{
    bool (*mPlain)(bool showHelp);
    bool (*mBool)(bool value, bool noArgument, bool showHelp);
    bool (*mInt)(i32 value, bool noArgument, bool showHelp);
    bool (*mFloat)(f32 value, bool noArgument, bool showHelp);
    bool (*mText)(const char *text, bool noArgument, bool showHelp);
    bool (*mRawText)(const char16_t *text, bool noArgument, bool showHelp);
};

class ConsoleCommand
{
public:
    enum class Kind : u8
    {
        Plain,
        Bool,
        Int,
        Unsigned,
        Float,
        Text,
        RawText,
    };

    /// Reads the argument as this kind wants it and calls the function. Says on the console what is wrong with it.
    bool Execute(const char16_t *argument, bool showHelp) const;
    bool ExecuteNarrow(const char *argument, bool showHelp) const;

    bool IsEnabled() const { return mFunction.mPlain != nullptr; }

    Kind mKind = Kind::Plain;
    bool mSecret = false; // as for variables, what follows the name
    i32 mPermission = 0;
    ConsoleFunction mFunction = {};
    char16_t *mName = nullptr;
};

/// A value that belongs to whoever registered it.
struct Var
{
    enum class Type : i32
    {
        Invalid = -1,
        Bool,
        Int,
        Float,
        String,
    };

    union Limit
    {
        i32 mInt; // strings: the buffer's size in characters
        f32 mFloat;
    };

    union Storage
    {
        void *mAddress;
        bool *mBool;
        i32 *mInt;
        f32 *mFloat;
        char16_t *mString;
    };

    bool *mChanged = nullptr; // set to true when a text changes the value
    bool mReadOnly = false;   // for typed lines; the program may write it
    bool mSecret = false;     // the console neither shows nor remembers the value
    const char *mHelp = nullptr;
    i32 mPermission = 0;
    Type mType = Type::Invalid;
    Storage mStorage = {};
    Limit mMinimum = {};
    Limit mMaximum = {};
    char16_t *mName = nullptr;
};

// Never null: a refused registration gives a command or variable without a name, which nobody finds.
ConsoleCommand *RegisterCommand(const char16_t *name, bool (*function)(bool showHelp));
ConsoleCommand *RegisterBoolCommand(const char16_t *name, bool (*function)(bool, bool noArgument, bool showHelp));
ConsoleCommand *RegisterIntCommand(const char16_t *name, bool (*function)(i32, bool noArgument, bool showHelp));
ConsoleCommand *RegisterUnsignedCommand(const char16_t *name, bool (*function)(i32, bool noArgument, bool showHelp));
ConsoleCommand *RegisterFloatCommand(const char16_t *name, bool (*function)(f32, bool noArgument, bool showHelp));
ConsoleCommand *RegisterTextCommand(const char16_t *name, bool (*function)(const char *, bool, bool showHelp));
ConsoleCommand *RegisterRawTextCommand(const char16_t *name, bool (*function)(const char16_t *, bool, bool showHelp));

Var *RegisterBoolVariable(const char16_t *name, bool *storage);
Var *RegisterIntVariable(const char16_t *name, i32 *storage, i32 minimum, i32 maximum);
Var *RegisterFloatVariable(const char16_t *name, f32 *storage, f32 minimum, f32 maximum);
Var *RegisterStringVariable(const char16_t *name, char16_t *buffer, u32 size);

/// What the functions above come down to. They take a name over that level data declared first; refuseExisting doesn't.
Var *RegisterConsoleVariable(const char16_t *name, Var::Type type, Var::Storage storage, Var::Limit minimum,
                             Var::Limit maximum, bool refuseExisting);

/// Keeps a copy, unless the variable has a help text already. Returns the variable.
Var *SetConsoleVariableHelp(Var *variable, const char *help);

/// The key of a name is the hash of its narrow form.
NameHash GetConsoleNameKey(const char16_t *name);

/// Null when there is none.
ConsoleCommand *FindConsoleCommand(const char16_t *name);
ConsoleCommand *FindConsoleCommandByHash(NameHash nameKey);
Var *FindConsoleVariable(const char16_t *name);
Var *FindConsoleVariableByHash(NameHash nameKey);

inline bool ConsoleCommandExists(const char16_t *name)
{
    return FindConsoleCommand(name) != nullptr;
}
inline bool ConsoleVariableExists(const char16_t *name)
{
    return FindConsoleVariable(name) != nullptr;
}

bool UnregisterConsoleCommand(const char16_t *name);
bool UnregisterConsoleVariable(const char16_t *name);

/// Changes whenever a Var may have gone: look a kept pointer up again.
u32 GetConsoleRegistryGeneration();

/// In the order of their names. Hold the lock as long as the result is used.
Span<ConsoleCommand *const> GetConsoleCommands();
Span<Var *const> GetConsoleVariables();
ReentrantLock &GetConsoleRegistryLock();

/// As it is, with its quotes. False: there was no room for all of it.
bool StoreConsoleString(const Var &variable, const char16_t *text, u32 length);

/// Drops quotes around a text. False when there is no such variable or it is read-only. outOk: the text was valid, in
/// range and not cut.
bool SetConsoleVariableFromText(const char16_t *name, const char16_t *text, bool *outOk = nullptr);

bool PrintConsoleVariable(const Var *variable);
void PrintConsoleVariableRange(const char16_t *name);
}
