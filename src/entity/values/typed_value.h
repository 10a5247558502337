#pragma once

// A value whose type is decided by data: a variable of a behaviour tree, a property of an entity, a result of a flow
// graph. Callers ask for the type they can use:
//
//     TypedValue value;
//     Vector3 position;
//     if (entity.GetProperty(kPosition, value) && value.GetVector3Value(position))
//
// Any thread, but each value belongs to one.

#include "core/maths/vector.h"

#include <utility>

namespace Kovra
{
class RecordFields;
class Stream;
class VariableSet;
struct AttributeValue;
template <class T>
class DynamicArray;

/// Stored numbers.
enum class ValueKind : u32
{
    None = 0,
    Handle = 1, // a word that only its creator understands; not stored
    Int = 2,
    Float = 3,
    Bool = 4,
    Vector3 = 6,
    AttributeRef = 7,
    AttributeEntryRef = 8,
    Short = 9,
    Byte = 10,
    EntityId = 11,
    AssetRef = 12,
    VariableRef = 13,
    EntityRef = 14,
    FourWord = 16, // a colour or a quaternion
    Enum = 17,
    List = 18,
    Delegate = 19, // not stored
};

/// Names a blueprint.
struct AttributeRefValue
{
    NameHash mCategory = 0;
    NameHash mName = 0;

    bool operator==(const AttributeRefValue &) const = default;
};

/// Names an attribute of a blueprint.
struct AttributeEntryRefValue
{
    NameHash mCategory = 0;
    NameHash mName = 0;
    NameHash mAttribute = 0;

    bool operator==(const AttributeEntryRefValue &) const = default;
};

struct AssetRefValue
{
    NameHash mName = 0;
    NameHash mType = 0; // "Anim", "SoundEvent"; 0: unknown

    /// Ignores the type, which isn't always stored.
    bool operator==(const AssetRefValue &other) const { return mName == other.mName; }
};

struct VariableRefValue
{
    NameHash mSet = 0;
    NameHash mName = 0;

    bool operator==(const VariableRefValue &) const = default;
};

struct EntityRefValue
{
    EntityId mEntity = kNoEntity;
    u32 mClass = 0;

    bool operator==(const EntityRefValue &) const = default;
};

struct EnumValue
{
    u32 mValue = 0;
    NameHash mType = 0;

    bool operator==(const EnumValue &) const = default;
};

/// Finds variable sets by id, without the caller having to know where they are kept.
struct Delegate
{
    using LookupFunction = VariableSet *(*)(u64 target, NameHash set);

    LookupFunction mLookup = nullptr;
    u64 mTarget = 0; // passed to mLookup; an entity's id if the delegate is kept, otherwise possibly an address

    /// Returns null if there is none.
    VariableSet *Lookup(NameHash set) const { return mLookup ? mLookup(mTarget, set) : nullptr; }
    bool operator==(const Delegate &) const = default;
};

class TypedValue
{
public:
    constexpr TypedValue() = default;
    ~TypedValue() { ReleaseTypedValue(); }
    /// If out of memory, the copy of a list is empty.
    TypedValue(const TypedValue &other) { CopyFrom(other); }
    TypedValue(TypedValue &&other) noexcept { TakeFrom(other); }
    TypedValue &operator=(const TypedValue &other);
    TypedValue &operator=(TypedValue &&other) noexcept;

    ValueKind TypeCode() const { return mKind; }
    bool IsEmpty() const { return mKind == ValueKind::None; }
    /// Whether both have the same type and contents. Floats are compared as such: NaN differs from itself.
    bool Equals(const TypedValue &other) const;

    void ReleaseTypedValue()
    {
        if (mKind == ValueKind::List)
        {
            DeleteList();
        }
        mKind = ValueKind::None;
    }

    void AssignIntValue(i32 value) { Assign(ValueKind::Int, value); }
    void AssignFloatValue(f32 value) { Assign(ValueKind::Float, value); }
    void AssignBoolValue(bool value) { Assign(ValueKind::Bool, value); }
    void AssignVector3Value(const Vector3 &value) { Assign(ValueKind::Vector3, value); }
    void AssignAttributeRefValue(const AttributeRefValue &value) { Assign(ValueKind::AttributeRef, value); }
    void AssignAttributeEntryRefValue(const AttributeEntryRefValue &value)
    {
        Assign(ValueKind::AttributeEntryRef, value);
    }
    void AssignShortValue(i16 value) { Assign(ValueKind::Short, value); }
    void AssignByteValue(u8 value) { Assign(ValueKind::Byte, value); }
    void AssignEntityIdValue(EntityId value) { Assign(ValueKind::EntityId, value); }
    void AssignAssetRefValue(const AssetRefValue &value) { Assign(ValueKind::AssetRef, value); }
    void AssignVariableRefValue(const VariableRefValue &value) { Assign(ValueKind::VariableRef, value); }
    void AssignEntityRefValue(const EntityRefValue &value) { Assign(ValueKind::EntityRef, value); }
    void AssignFourWordValue(const Vector4 &value) { Assign(ValueKind::FourWord, value); }
    void AssignEnumValue(const EnumValue &value) { Assign(ValueKind::Enum, value); }
    void AssignDelegateValue(const Delegate &value) { Assign(ValueKind::Delegate, value); }
    /// Takes ownership of the elements. If out of memory, returns false and leaves the value empty.
    bool AssignListValue(DynamicArray<TypedValue> &&elements);

    // Return false, and leave `out` unchanged, if the value has another type.
    bool GetIntValue(i32 &out) const { return Get(ValueKind::Int, out); }
    bool GetFloatValue(f32 &out) const { return Get(ValueKind::Float, out); }
    bool GetBoolValue(bool &out) const { return Get(ValueKind::Bool, out); }
    bool GetVector3Value(Vector3 &out) const { return Get(ValueKind::Vector3, out); }
    bool GetAttributeRefValue(AttributeRefValue &out) const { return Get(ValueKind::AttributeRef, out); }
    bool GetAttributeEntryRefValue(AttributeEntryRefValue &out) const { return Get(ValueKind::AttributeEntryRef, out); }
    bool GetShortValue(i16 &out) const { return Get(ValueKind::Short, out); }
    bool GetByteValue(u8 &out) const { return Get(ValueKind::Byte, out); }
    bool GetEntityIdValue(EntityId &out) const { return Get(ValueKind::EntityId, out); }
    bool GetAssetRefValue(AssetRefValue &out) const { return Get(ValueKind::AssetRef, out); }
    bool GetVariableRefValue(VariableRefValue &out) const { return Get(ValueKind::VariableRef, out); }
    bool GetEntityRefValue(EntityRefValue &out) const { return Get(ValueKind::EntityRef, out); }
    bool GetFourWordValue(Vector4 &out) const { return Get(ValueKind::FourWord, out); }
    bool GetEnumValue(EnumValue &out) const { return Get(ValueKind::Enum, out); }
    bool GetDelegateValue(Delegate &out) const { return Get(ValueKind::Delegate, out); }
    /// Returns null if the value has another type.
    DynamicArray<TypedValue> *GetListValue() const { return mKind == ValueKind::List ? mList : nullptr; }

private:
    template <class T>
    void Assign(ValueKind kind, const T &value)
    {
        static_assert(sizeof(T) <= sizeof(mBytes));
        const T copy = value; // `value` may be part of the list being released
        ReleaseTypedValue();
        __builtin_memcpy(mBytes, &copy, sizeof(T));
        mKind = kind;
    }

    template <class T>
    bool Get(ValueKind kind, T &out) const
    {
        if (mKind != kind)
        {
            return false;
        }
        __builtin_memcpy(static_cast<void *>(&out), mBytes, sizeof(T));
        return true;
    }

    friend void ReadTypedValue(Stream &stream, TypedValue &value);
    friend void ReadLegacyTypedValue(Stream &stream, TypedValue &value);
    friend void WriteTypedValue(Stream &stream, const TypedValue &value);
    void ReadPayload(Stream &stream, u32 kind);
    void ReadList(Stream &stream);

    void CopyFrom(const TypedValue &other);
    void TakeFrom(TypedValue &other)
    {
        __builtin_memcpy(mBytes, other.mBytes, sizeof(mBytes));
        mKind = std::exchange(other.mKind, ValueKind::None);
    }
    void DeleteList();

    union
    {
        u8 mBytes[16] = {};              // as they are stored
        DynamicArray<TypedValue> *mList; // owned
    };
    ValueKind mKind = ValueKind::None;
};

/// Creates a value: MakeValue(&TypedValue::AssignIntValue, 5). Common types have functions of their own.
template <class T, class Payload>
TypedValue MakeValue(void (TypedValue::*assign)(T), const Payload &payload)
{
    TypedValue value;
    (value.*assign)(payload);
    return value;
}
inline TypedValue MakeIntValue(i32 value)
{
    return MakeValue(&TypedValue::AssignIntValue, value);
}
inline TypedValue MakeFloatValue(f32 value)
{
    return MakeValue(&TypedValue::AssignFloatValue, value);
}
inline TypedValue MakeBoolValue(bool value)
{
    return MakeValue(&TypedValue::AssignBoolValue, value);
}
inline TypedValue MakeVector3Value(const Vector3 &value)
{
    return MakeValue(&TypedValue::AssignVector3Value, value);
}
inline TypedValue MakeAttributeRefValue(NameHash category, NameHash name)
{
    return MakeValue(&TypedValue::AssignAttributeRefValue, AttributeRefValue{category, name});
}
inline TypedValue MakeEntityIdValue(EntityId value)
{
    return MakeValue(&TypedValue::AssignEntityIdValue, value);
}
inline TypedValue MakeAssetRefValue(NameHash name, NameHash type)
{
    return MakeValue(&TypedValue::AssignAssetRefValue, AssetRefValue{name, type});
}
inline TypedValue MakeEntityRefValue(EntityId entity, u32 entityClass)
{
    return MakeValue(&TypedValue::AssignEntityRefValue, EntityRefValue{entity, entityClass});
}
inline TypedValue MakeFourWordValue(const Vector4 &value)
{
    return MakeValue(&TypedValue::AssignFourWordValue, value);
}

/// Replaces the value by a stored one. Fails the stream if the format is unknown.
void ReadTypedValue(Stream &stream, TypedValue &value);
void WriteTypedValue(Stream &stream, const TypedValue &value);
void TransferFields(RecordFields &fields, const TypedValue &value);
/// Reads the old format, which has no version and supports fewer types. Leaves the value unchanged for other types.
void ReadLegacyTypedValue(Stream &stream, TypedValue &value);

/// Returns false, and leaves the value unchanged, if the attribute is a string.
bool ConvertBlueprintAttribute(const AttributeValue &attribute, TypedValue &value);
}
