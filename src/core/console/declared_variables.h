#pragma once

// Console variables that level data declares. Several records may declare one name: one of them holds the value, and
// when it is removed, another takes over. Names that the program registers win over declared ones.
//
// Main thread.

#include "core/console/registry.h"
#include "core/containers/dynamic_string.h"

namespace Kovra
{
class Stream;

/// Part of the entity that declares the variable.
struct DeclaredConsoleVariable
{
    union Value
    {
        bool mBool;
        i32 mInt;
        f32 mFloat;
    };

    DeclaredConsoleVariable() = default;
    ~DeclaredConsoleVariable();
    DeclaredConsoleVariable(const DeclaredConsoleVariable &) = delete;
    DeclaredConsoleVariable &operator=(const DeclaredConsoleVariable &) = delete;

    DynamicString mName;
    NameHash mKey = 0;
    Var::Type mType = Var::Type::Invalid; // never a string
    bool mOwnsVariable = false;           // the variable's value is mValue
    Value mValue = {};
    DeclaredConsoleVariable *mNext = nullptr;
};

/// Reads an entity's record, skipping what all entities store with the given function, and declares the variable.
void ReadConsoleVarRecord(DeclaredConsoleVariable &record, Stream &stream, void (*skipCommonBlock)(Stream &));

/// Reads the short form that other machines send.
void ReadConsoleVarRecordPlain(DeclaredConsoleVariable &record, Stream &stream);

/// Uses the type of the variable with the record's name, or registers one. Does nothing without a name or a type.
void DeclareConsoleVariable(DeclaredConsoleVariable &record);

/// Clears the record's name and type.
void ReleaseDeclaredVariable(DeclaredConsoleVariable &record);

/// For RegisterConsoleVariable: frees a name that a declaration holds. Returns false if none does.
bool TakeOverDeclaredVariable(const char16_t *name);
}
