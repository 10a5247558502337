#pragma once

// Named variables that data defines. Level files contain definitions. A user, such as an enemy's controller, creates
// its own copy and finds the variables by the hashes of their names.
//
//     VariableSet *variables = CreateVariableSet(mVariableSetName); // owned by the caller; null if not defined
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

    /// Returns false, and fails the stream, if the data is damaged or of an unknown version.
    bool LoadVariableSet(Stream &stream);
    void SaveVariableSet(Stream &stream) const;
    void TransferFields(RecordFields &fields) const;

    /// Returns false if out of memory.
    [[nodiscard]] bool CopyVariableSet(const VariableSet &source);
    /// Removes all variables but keeps the id.
    void ClearVariableSet();

    /// Returns null if there is none. Valid until the set is cleared.
    TypedValue *FindVariable(NameHash name) const;
    /// Returns false if there is none.
    bool ReadVariable(NameHash name, TypedValue &outValue) const;
    /// Variables keep their type. Returns false if the value has another one, or if there is no such variable.
    bool WriteVariable(NameHash name, const TypedValue &value);
    /// Returns null, and changes nothing, if the variable already exists or if out of memory. `text` is its readable
    /// name.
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
    DynamicString mSecondName; // purpose unknown, preserved when saving
    TreeMap<Variable> mVariables;
};

// The definitions. Any thread.

/// Start-up step. Enables files to add definitions.
void InitVariableSets();

/// Returns a copy owned by the caller, or null if there is no definition with this id or no memory.
[[nodiscard]] VariableSet *CreateVariableSet(NameHash id);
/// Shut-down step.
void ClearVariableSetDefinitions();

struct ChunkHeader;

/// Reads an "AXBB" chunk. If two definitions have the same id, the first one stays.
bool ReadVariableSetsChunk(const ChunkHeader &header, Stream &stream);
void WriteVariableSetsChunk(Stream &stream, Span<const VariableSet *const> sets);

/// Converts the code that old data uses for an entity class to the class's id.
u32 ConvertLegacyEntityType(u32 code);
}
