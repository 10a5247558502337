#pragma once

// Console variables that level data declares. Several records may declare one name: one of them holds the value, and
// when it goes, another takes the variable over. A name that the program registers wins over a declared one.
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
    u32 mStoredWord = 0; // the last word of the record, for the entity
    DeclaredConsoleVariable *mNext = nullptr;
};

/// Reads an entity's record, skipping what all entities store with the given function, and declares the variable.
void ReadConsoleVarRecord(DeclaredConsoleVariable &record, Stream &stream, void (*skipCommonBlock)(Stream &));

/// The short form that other machines send.
void ReadConsoleVarRecordPlain(DeclaredConsoleVariable &record, Stream &stream);

/// Takes the type of the variable with the record's name, or registers one. Nothing without a name or a type.
void DeclareConsoleVariable(DeclaredConsoleVariable &record);

/// The record has no name and no type afterwards.
void ReleaseDeclaredVariable(DeclaredConsoleVariable &record);

/// For RegisterConsoleVariable: frees a name that a declaration holds. False when the program itself holds it.
bool TakeOverDeclaredVariable(const char16_t *name);
}
