#pragma once

// Console variables that level data declares. Several records may declare one name: one of them holds the value, and
// when it goes, another takes the variable over. A name that the program registers wins over a declared one.
//
// Main thread.

#include "core/console/registry.h"

namespace Kovra
{
/// Part of the entity that declares the variable. Its address stays the same from declaration to release.
struct DeclaredConsoleVariable
{
    union Value
    {
        bool mBool;
        i32 mInt;
        f32 mFloat;
    };

    char *mName = nullptr; // owned
    NameHash mKey = 0;
    bool mOwnsVariable = false;
    Var::Type mType = Var::Type::Invalid;
    Value mValue = {};
    DeclaredConsoleVariable *mNext = nullptr;
};

/// For RegisterConsoleVariable: frees a name that a declaration holds. False when the program itself holds it.
bool TakeOverDeclaredVariable(const char16_t *name);
}
