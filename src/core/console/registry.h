#pragma once

// Every command and variable of the program has a dotted name here: "Core.StartGame", "Render.Enable.SSAO". Each
// subsystem registers its names at start-up, after InitConsole. Names are unique and ignore letter case.
//
//     static bool sShowPaths = false;
//     RegisterBoolVariable(u"AI.ShowPaths", &sShowPaths);
//     RegisterIntCommand(u"AI.Spawn", [](i32 count, bool noArgument) { ... });
//
// The loader thread may look up and register names. Commands run and names are removed on the main thread only.

#include "core/types.h"

namespace Kovra
{
class ReentrantLock;

/// Kinds of typed lines that may use a name. Program code and the GUI can use every name.
enum ConsolePermission : i32
{
    kConsoleInputLine = 1, // also listed and completed
    kConsoleRestrictedLine = 4,
    kConsoleDefault = 6,
    kConsoleEveryone = -1,
};

/// Sets the permission of all names that the calling thread registers during the scope. Scopes nest.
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

/// A command's function. noArgument: the line had no argument, and the value is 0 or "".
union ConsoleFunction
{
    bool (*mPlain)();
    bool (*mBool)(bool value, bool noArgument);
    bool (*mInt)(i32 value, bool noArgument);
    bool (*mFloat)(f32 value, bool noArgument);
    bool (*mText)(const char *text, bool noArgument);
    bool (*mRawText)(const char16_t *text, bool noArgument);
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

    /// Parses the argument by this command's kind and calls the function. Reports an invalid argument on the console.
    bool Execute(const char16_t *argument) const;
    bool ExecuteNarrow(const char *argument) const;

    bool IsEnabled() const { return mFunction.mPlain != nullptr; }

    Kind mKind = Kind::Plain;
    bool mSecret = false;        // the text after the name is secret, as for variables
    bool mNeedsArgument = false; // without one the command only prints its help
    const char *mHelp = nullptr;
    i32 mPermission = 0;
    ConsoleFunction mFunction = {};
    char16_t *mName = nullptr;
};

/// A variable. Its storage belongs to the code that registered it.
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
    bool mReadOnly = false;   // for typed lines; the program can still change it
    bool mSecret = false;     // the console neither shows nor remembers the value
    const char *mHelp = nullptr;
    i32 mPermission = 0;
    Type mType = Type::Invalid;
    Storage mStorage = {};
    Limit mMinimum = {};
    Limit mMaximum = {};
    char16_t *mName = nullptr;
};

// Never return null: a refused registration gives a command or variable without a name, which can't be found.
// help: copied; what "Help" prints, in one or several lines.
ConsoleCommand *RegisterCommand(const char16_t *name, bool (*function)(), const char *help = nullptr);
ConsoleCommand *RegisterBoolCommand(const char16_t *name, bool (*function)(bool, bool noArgument),
                                    const char *help = nullptr);
ConsoleCommand *RegisterIntCommand(const char16_t *name, bool (*function)(i32, bool noArgument),
                                   const char *help = nullptr);
ConsoleCommand *RegisterUnsignedCommand(const char16_t *name, bool (*function)(i32, bool noArgument),
                                        const char *help = nullptr);
ConsoleCommand *RegisterFloatCommand(const char16_t *name, bool (*function)(f32, bool noArgument),
                                     const char *help = nullptr);
ConsoleCommand *RegisterTextCommand(const char16_t *name, bool (*function)(const char *, bool noArgument),
                                    const char *help = nullptr);
ConsoleCommand *RegisterRawTextCommand(const char16_t *name, bool (*function)(const char16_t *, bool noArgument),
                                       const char *help = nullptr);

Var *RegisterBoolVariable(const char16_t *name, bool *storage);
Var *RegisterIntVariable(const char16_t *name, i32 *storage, i32 minimum, i32 maximum);
Var *RegisterFloatVariable(const char16_t *name, f32 *storage, f32 minimum, f32 maximum);
Var *RegisterStringVariable(const char16_t *name, char16_t *buffer, u32 size);

/// Called by the functions above. They take over a name that level data declared first; with refuseExisting it is
/// refused.
Var *RegisterConsoleVariable(const char16_t *name, Var::Type type, Var::Storage storage, Var::Limit minimum,
                             Var::Limit maximum, bool refuseExisting);

/// Copies the text, unless the variable already has a help text. Returns the variable.
Var *SetConsoleVariableHelp(Var *variable, const char *help);

/// Returns the hash of the name's narrow form, by which names are looked up.
NameHash GetConsoleNameKey(const char16_t *name);

/// Return null if there is none.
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

/// Changes whenever a Var may have been removed: look up stored pointers again.
u32 GetConsoleRegistryGeneration();

/// Sorted by name. Hold the lock while using the result.
Span<ConsoleCommand *const> GetConsoleCommands();
Span<Var *const> GetConsoleVariables();
ReentrantLock &GetConsoleRegistryLock();

/// Stores the text unchanged, with its quotes. Returns false if it was cut.
bool StoreConsoleString(const Var &variable, const char16_t *text, u32 length);

/// Removes quotes around a text. Returns false if there is no such variable or it is read-only. outOk: the text was
/// valid, in range and not cut.
bool SetConsoleVariableFromText(const char16_t *name, const char16_t *text, bool *outOk = nullptr);

bool PrintConsoleVariable(const Var *variable);
void PrintConsoleVariableRange(const char16_t *name);
}
