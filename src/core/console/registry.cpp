#include "core/console/registry.h"

#include "core/console/declared_variables.h"
#include "core/console/startup.h"
#include "core/containers/dynamic_array.h"
#include "core/containers/hash_table.h"
#include "core/memory/aligned.h"
#include "core/text/name_hash.h"
#include "core/text/narrow_text.h"
#include "core/text/wide_text.h"
#include "core/threads/lock.h"
#include "core/threads/main_thread.h"

#include <algorithm>
#include <cstdio>
#include <new>

namespace Kovra
{
namespace
{
/// Commands or variables.
template <class Entry>
struct NameTable
{
    DynamicArray<Entry *> mInOrder; // of their names
    HashTable<Entry *> mByKey{1024};

    Entry *Find(NameHash key) const
    {
        Entry *const *entry = key ? mByKey.FindHashEntry(key) : nullptr;
        return entry ? *entry : nullptr;
    }

    Entry **FindPlace(const char16_t *name)
    {
        return std::lower_bound(mInOrder.begin(),
                                mInOrder.end(),
                                name,
                                [](const Entry *entry, const char16_t *value)
                                { return CompareWideNoCase(entry->mName, value) < 0; });
    }

    /// Returns false if out of memory.
    bool Insert(Entry *entry)
    {
        if (!mInOrder.GrowArray() || !mByKey.InsertHashEntry(GetConsoleNameKey(entry->mName), entry))
        {
            return false;
        }
        const u32 index = static_cast<u32>(FindPlace(entry->mName) - mInOrder.begin());
        return mInOrder.InsertArrayElement(index, entry) != nullptr;
    }

    void Remove(Entry *entry)
    {
        mByKey.RemoveHashEntry(GetConsoleNameKey(entry->mName));
        mInOrder.RemoveArrayElements(static_cast<u32>(FindPlace(entry->mName) - mInOrder.begin()));
    }

    Entry *GetLast() { return mInOrder.IsEmpty() ? nullptr : mInOrder[mInOrder.GetCount() - 1]; }
};
}

static ReentrantLock sLock; // guards the tables and whether they are open
static NameTable<ConsoleCommand> sCommands;
static NameTable<Var> sVariables;
static bool sIsOpen = false;
static u32 sGeneration = 0;

static thread_local i32 sPermission = kConsoleDefault;

ConsolePermissionScope::ConsolePermissionScope(i32 permission) : mBefore(sPermission)
{
    sPermission = permission;
}

ConsolePermissionScope::~ConsolePermissionScope()
{
    sPermission = mBefore;
}

ReentrantLock &GetConsoleRegistryLock()
{
    return sLock;
}

NameHash GetConsoleNameKey(const char16_t *name)
{
    // In pieces: names have any length.
    NameHash key = 0;
    while (name && *name)
    {
        char16_t piece[64];
        char narrow[64];
        CopyWideStringBounded(piece, name, 64);
        NarrowText(narrow, piece, sizeof(narrow));
        key = HashNameContinue(key, narrow);
        name += GetWideTextLength(piece);
    }
    return key;
}

/// Reports mistakes in the program that would otherwise only show as a missing name.
static void WarnDeveloper([[maybe_unused]] const char *problem, [[maybe_unused]] const char16_t *name)
{
#ifndef NDEBUG
    char narrow[128];
    NarrowText(narrow, name, sizeof(narrow));
    std::fprintf(stderr, "Console name \"%s\" is lost: %s\n", narrow, problem);
#endif
}

static bool IsSameName(const char16_t *name, const char16_t *taken)
{
    return CompareWideNoCase(name, taken) == 0;
}

static bool CanRegister(const char16_t *name)
{
    if (!name || !*name)
    {
        return false;
    }
    if (!sIsOpen)
    {
        WarnDeveloper("it is registered while the console is not running", name);
        return false;
    }
    const NameHash key = GetConsoleNameKey(name);
    const ConsoleCommand *command = sCommands.Find(key);
    const Var *variable = sVariables.Find(key);
    if ((command && !IsSameName(name, command->mName)) || (variable && !IsSameName(name, variable->mName)))
    {
        WarnDeveloper("another name has the same hash", name);
    }
    return !command && !variable;
}

/// Enters a copy of the values under a name, which stands behind them in one block. Null when there is no memory.
template <class Entry>
static Entry *AddEntry(NameTable<Entry> &table, const char16_t *name, const Entry &values)
{
    const u32 size = GetWideTextLength(name) + 1;
    void *block = AllocHeap(sizeof(Entry) + size * sizeof(char16_t));
    if (!block)
    {
        return nullptr;
    }
    Entry *entry = new (block) Entry(values);
    entry->mName = reinterpret_cast<char16_t *>(entry + 1);
    CopyWideStringBounded(entry->mName, name, size);
    entry->mPermission = sPermission;
    if (!table.Insert(entry))
    {
        FreeHeap(block);
        return nullptr;
    }
    return entry;
}

static ConsoleCommand *AddCommand(const char16_t *name, ConsoleCommand::Kind kind, ConsoleFunction function,
                                  const char *help)
{
    static ConsoleCommand sRefused;

    const ScopedLock lock(sLock);
    ConsoleCommand values;
    values.mKind = kind;
    values.mFunction = function;
    ConsoleCommand *command = CanRegister(name) ? AddEntry(sCommands, name, values) : nullptr;
    if (!command)
    {
        return &sRefused;
    }
    command->mHelp = help ? DuplicateString(help) : nullptr;
    return command;
}

ConsoleCommand *RegisterCommand(const char16_t *name, bool (*function)(), const char *help)
{
    return AddCommand(name, ConsoleCommand::Kind::Plain, {.mPlain = function}, help);
}

ConsoleCommand *RegisterBoolCommand(const char16_t *name, bool (*function)(bool, bool), const char *help)
{
    return AddCommand(name, ConsoleCommand::Kind::Bool, {.mBool = function}, help);
}

ConsoleCommand *RegisterIntCommand(const char16_t *name, bool (*function)(i32, bool), const char *help)
{
    return AddCommand(name, ConsoleCommand::Kind::Int, {.mInt = function}, help);
}

ConsoleCommand *RegisterUnsignedCommand(const char16_t *name, bool (*function)(i32, bool), const char *help)
{
    return AddCommand(name, ConsoleCommand::Kind::Unsigned, {.mInt = function}, help);
}

ConsoleCommand *RegisterFloatCommand(const char16_t *name, bool (*function)(f32, bool), const char *help)
{
    return AddCommand(name, ConsoleCommand::Kind::Float, {.mFloat = function}, help);
}

ConsoleCommand *RegisterTextCommand(const char16_t *name, bool (*function)(const char *, bool), const char *help)
{
    return AddCommand(name, ConsoleCommand::Kind::Text, {.mText = function}, help);
}

ConsoleCommand *RegisterRawTextCommand(const char16_t *name, bool (*function)(const char16_t *, bool), const char *help)
{
    return AddCommand(name, ConsoleCommand::Kind::RawText, {.mRawText = function}, help);
}

Var *RegisterConsoleVariable(const char16_t *name, Var::Type type, Var::Storage storage, Var::Limit minimum,
                             Var::Limit maximum, bool refuseExisting)
{
    static Var sRefused;

    const ScopedLock lock(sLock);
    if (!refuseExisting && storage.mAddress && FindConsoleVariable(name))
    {
        TakeOverDeclaredVariable(name);
    }
    Var values;
    values.mType = type;
    values.mStorage = storage;
    values.mMinimum = minimum;
    values.mMaximum = maximum;
    Var *variable = storage.mAddress && CanRegister(name) ? AddEntry(sVariables, name, values) : nullptr;
    if (!variable)
    {
        sRefused = {};
        sRefused.mReadOnly = true;
        sRefused.mHelp = "";
        return &sRefused;
    }
    ++sGeneration;
    return variable;
}

Var *RegisterBoolVariable(const char16_t *name, bool *storage)
{
    return RegisterConsoleVariable(name, Var::Type::Bool, {.mBool = storage}, {}, {}, false);
}

Var *RegisterIntVariable(const char16_t *name, i32 *storage, i32 minimum, i32 maximum)
{
    return RegisterConsoleVariable(
        name, Var::Type::Int, {.mInt = storage}, {.mInt = minimum}, {.mInt = maximum}, false);
}

Var *RegisterFloatVariable(const char16_t *name, f32 *storage, f32 minimum, f32 maximum)
{
    return RegisterConsoleVariable(
        name, Var::Type::Float, {.mFloat = storage}, {.mFloat = minimum}, {.mFloat = maximum}, false);
}

Var *RegisterStringVariable(const char16_t *name, char16_t *buffer, u32 size)
{
    return RegisterConsoleVariable(
        name, Var::Type::String, {.mString = buffer}, {}, {.mInt = static_cast<i32>(size)}, false);
}

Var *SetConsoleVariableHelp(Var *variable, const char *help)
{
    if (!variable->mHelp)
    {
        variable->mHelp = DuplicateString(help);
    }
    return variable;
}

ConsoleCommand *FindConsoleCommandByHash(NameHash nameKey)
{
    const ScopedLock lock(sLock);
    return sCommands.Find(nameKey);
}

ConsoleCommand *FindConsoleCommand(const char16_t *name)
{
    return FindConsoleCommandByHash(GetConsoleNameKey(name));
}

Var *FindConsoleVariableByHash(NameHash nameKey)
{
    const ScopedLock lock(sLock);
    return sVariables.Find(nameKey);
}

Var *FindConsoleVariable(const char16_t *name)
{
    return FindConsoleVariableByHash(GetConsoleNameKey(name));
}

Span<ConsoleCommand *const> GetConsoleCommands()
{
    return sCommands.mInOrder;
}

Span<Var *const> GetConsoleVariables()
{
    return sVariables.mInOrder;
}

u32 GetConsoleRegistryGeneration()
{
    const ScopedLock lock(sLock);
    return sGeneration;
}

static void RemoveCommand(ConsoleCommand *command)
{
    sCommands.Remove(command);
    FreeHeap(const_cast<char *>(command->mHelp));
    FreeHeap(command);
}

static void RemoveVariable(Var *variable)
{
    ++sGeneration;
    sVariables.Remove(variable);
    FreeHeap(const_cast<char *>(variable->mHelp));
    FreeHeap(variable);
}

bool UnregisterConsoleCommand(const char16_t *name)
{
    CheckMainThread();
    const ScopedLock lock(sLock);
    ConsoleCommand *command = FindConsoleCommand(name);
    if (command)
    {
        RemoveCommand(command);
    }
    return command != nullptr;
}

bool UnregisterConsoleVariable(const char16_t *name)
{
    CheckMainThread();
    const ScopedLock lock(sLock);
    Var *variable = FindConsoleVariable(name);
    if (variable)
    {
        RemoveVariable(variable);
    }
    return variable != nullptr;
}

void OpenConsoleRegistry()
{
    const ScopedLock lock(sLock);
    sIsOpen = true;
}

void CloseConsoleRegistry()
{
    const ScopedLock lock(sLock);
    sIsOpen = false;
    while (Var *variable = sVariables.GetLast())
    {
        RemoveVariable(variable);
    }
    while (ConsoleCommand *command = sCommands.GetLast())
    {
        RemoveCommand(command);
    }
}
}
