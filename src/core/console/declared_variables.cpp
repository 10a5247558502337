#include "core/console/declared_variables.h"

#include "core/streams/primitives.h"
#include "core/text/name_hash.h"
#include "core/text/wide_text.h"
#include "core/threads/lock.h"

#include <limits>

namespace Kovra
{
static constexpr u32 kNameSize = 256;

static DeclaredConsoleVariable *sFirst = nullptr; // all with a name and a type; guarded by the registry's lock

static void LinkRecord(DeclaredConsoleVariable &record)
{
    DeclaredConsoleVariable **link = &sFirst;
    while (*link && *link != &record)
    {
        link = &(*link)->mNext;
    }
    *link = &record;
}

static void UnlinkRecord(DeclaredConsoleVariable &record)
{
    for (DeclaredConsoleVariable **link = &sFirst; *link; link = &(*link)->mNext)
    {
        if (*link == &record)
        {
            *link = record.mNext;
            record.mNext = nullptr;
            return;
        }
    }
}

static DeclaredConsoleVariable *FindRecord(NameHash key, bool ownsVariable)
{
    DeclaredConsoleVariable *record = sFirst;
    while (record && (record->mKey != key || record->mOwnsVariable != ownsVariable))
    {
        record = record->mNext;
    }
    return record;
}

static bool IsDeclarableType(Var::Type type)
{
    return type == Var::Type::Bool || type == Var::Type::Int || type == Var::Type::Float;
}

static DeclaredConsoleVariable::Value GetVariableValue(const Var &variable)
{
    DeclaredConsoleVariable::Value value = {};
    switch (variable.mType)
    {
    case Var::Type::Bool:
        value.mBool = *variable.mStorage.mBool;
        break;
    case Var::Type::Int:
        value.mInt = *variable.mStorage.mInt;
        break;
    case Var::Type::Float:
        value.mFloat = *variable.mStorage.mFloat;
        break;
    default:
        break;
    }
    return value;
}

static Var *RegisterRecord(DeclaredConsoleVariable &record)
{
    char16_t name[kNameSize];
    WidenText(name, record.mName.GetText(), kNameSize);
    Var::Limit minimum = {};
    Var::Limit maximum = {.mInt = 1};
    if (record.mType == Var::Type::Int)
    {
        minimum.mInt = std::numeric_limits<i32>::min();
        maximum.mInt = std::numeric_limits<i32>::max();
    }
    else if (record.mType == Var::Type::Float)
    {
        minimum.mFloat = std::numeric_limits<f32>::lowest();
        maximum.mFloat = std::numeric_limits<f32>::max();
    }
    return RegisterConsoleVariable(name, record.mType, {.mAddress = &record.mValue}, minimum, maximum, true);
}

void DeclareConsoleVariable(DeclaredConsoleVariable &record)
{
    const ScopedLock lock(GetConsoleRegistryLock());
    if (!IsDeclarableType(record.mType) || record.mName.IsEmpty())
    {
        record.mType = Var::Type::Invalid;
        return;
    }
    const Var *variable = FindConsoleVariableByHash(record.mKey);
    if (variable)
    {
        record.mType = IsDeclarableType(variable->mType) ? variable->mType : Var::Type::Invalid;
        record.mValue = record.mOwnsVariable ? record.mValue : GetVariableValue(*variable);
    }
    else
    {
        record.mValue = {};
        record.mOwnsVariable = RegisterRecord(record)->mName != nullptr;
        record.mType = record.mOwnsVariable ? record.mType : Var::Type::Invalid;
    }
    if (record.mType != Var::Type::Invalid)
    {
        LinkRecord(record);
    }
}

void ReleaseDeclaredVariable(DeclaredConsoleVariable &record)
{
    const ScopedLock lock(GetConsoleRegistryLock());
    UnlinkRecord(record);
    if (record.mOwnsVariable)
    {
        record.mOwnsVariable = false;
        Var *variable = FindConsoleVariableByHash(record.mKey);
        DeclaredConsoleVariable *heir = FindRecord(record.mKey, false);
        if (variable && heir)
        {
            heir->mOwnsVariable = true;
            heir->mValue = record.mValue;
            variable->mStorage.mAddress = &heir->mValue;
        }
        else if (variable)
        {
            UnregisterConsoleVariable(variable->mName);
        }
    }
    record.mName.FreeString();
    record.mKey = 0;
    record.mType = Var::Type::Invalid;
}

DeclaredConsoleVariable::~DeclaredConsoleVariable()
{
    ReleaseDeclaredVariable(*this);
}

bool TakeOverDeclaredVariable(const char16_t *name)
{
    DeclaredConsoleVariable *record = FindRecord(GetConsoleNameKey(name), true);
    if (!record)
    {
        return false;
    }
    record->mOwnsVariable = false;
    return UnregisterConsoleVariable(name);
}

/// A record that is read again, for the same name, goes on holding its value.
static void SetRecordName(DeclaredConsoleVariable &record, const char *name)
{
    const NameHash key = HashName(name);
    if (key != record.mKey)
    {
        ReleaseDeclaredVariable(record);
        record.mName.AssignText(name);
        record.mKey = key;
    }
}

void ReadConsoleVarRecord(DeclaredConsoleVariable &record, Stream &stream, void (*skipCommonBlock)(Stream &))
{
    const i32 version = ReadStreamI32(stream);
    skipCommonBlock(stream);
    if (version < 0)
    {
        return;
    }
    const Var::Type type = static_cast<Var::Type>(ReadStreamI32(stream));
    const u32 length = ReadStreamCount(stream, 1);
    char name[kNameSize] = {};
    const u32 kept = length < kNameSize ? length : kNameSize - 1;
    ReadStreamBytes(stream, kept, name);
    SkipStreamBytes(stream, length - kept);
    AlignStreamRead(stream);
    if (version > 0)
    {
        SkipStreamBytes(stream, 2 * sizeof(u32)); // for the entity
    }
    if (!stream.HasFailed())
    {
        SetRecordName(record, name);
        record.mType = type;
        DeclareConsoleVariable(record);
    }
}

void ReadConsoleVarRecordPlain(DeclaredConsoleVariable &record, Stream &stream)
{
    const Var::Type type = static_cast<Var::Type>(ReadStreamI32(stream));
    ReadStreamU32(stream); // for the entity
    char name[kNameSize];
    ReadStreamString(stream, name, kNameSize);
    if (!stream.HasFailed())
    {
        SetRecordName(record, name);
        record.mType = type;
        DeclareConsoleVariable(record);
    }
}
}
