#pragma once

// Named variables that data defines. Level files bring definitions; who works with one, such as an enemy's controller,
// takes a copy of its own and finds the variables by the hashes of their names.
//
//     VariableSet *variables = CreateVariableSet(mVariableSetName); // the caller's; null: no such definition
//     variables->WriteVariable(kTarget, MakeEntityRefValue(target, targetClass));

#include "core/containers/dynamic_string.h"
#include "core/containers/tree_map.h"
#include "entity/values/typed_value.h"

namespace Kovra
{
class VariableSet
{
public:
    explicit VariableSet(NameHash id = 0) : mId(id) {}

    /// False, and the stream has failed, when the data is damaged or of an unknown version.
    bool LoadVariableSet(Stream &stream);
    void SaveVariableSet(Stream &stream) const;

    /// False without memory.
    [[nodiscard]] bool CopyVariableSet(const VariableSet &source);
    /// The id stays.
    void ClearVariableSet();

    /// Null when there is none. Valid until the set is cleared.
    TypedValue *FindVariable(NameHash name) const;
    /// False when there is none.
    bool ReadVariable(NameHash name, TypedValue &outValue) const;
    /// A variable keeps its kind: false for a value of another one, and when there is no such variable.
    bool WriteVariable(NameHash name, const TypedValue &value);
    /// Null, and nothing changes, when the variable is there already or there is no memory. The text is for people.
    TypedValue *InsertVariable(NameHash name, TypedValue value, const char *text);

    u32 GetCount() const { return mVariables.GetCount(); }

    NameHash mId;

private:
    struct Variable
    {
        TypedValue mValue;
        DynamicString mName;
    };

    DynamicString mName;
    DynamicString mSecondName; // what it says isn't known here, but it is kept
    TreeMap<Variable> mVariables;
};

// The definitions. Any thread.

/// A step of start-up: files may bring some.
void InitVariableSets();

/// A copy that belongs to the caller. Null when there is no definition with this id, or no memory.
[[nodiscard]] VariableSet *CreateVariableSet(NameHash id);
/// A step of shut-down.
void ClearVariableSetDefinitions();

struct ChunkHeader;

/// "AXBB". Of two definitions with one id the first stays.
bool ReadVariableSetsChunk(const ChunkHeader &header, Stream &stream);
void WriteVariableSetsChunk(Stream &stream, Span<const VariableSet *const> sets);

/// What old data calls a class of entities, as its id.
u32 ConvertLegacyEntityType(u32 code);
}
