#pragma once

// A value of a kind that data decides: a variable of a behaviour tree, a property of an entity, a result of a flow
// graph. Whoever wants it asks for the kind that he can use:
//
//     TypedValue value;
//     Vector3 position;
//     if (entity.GetProperty(kPosition, value) && value.GetVector3Value(position))
//
// Any thread; a value itself belongs to one.

#include "core/maths/vector.h"

#include <utility>

namespace Kovra
{
class Stream;
class VariableSet;
struct AttributeValue;
template <class T>
class DynamicArray;

/// Stored numbers.
enum class ValueKind : u32
{
    None = 0,
    Handle = 1, // a word that only its maker understands; not stored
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

    /// The type isn't always stored, so it doesn't count.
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

/// Finds sets of variables by their ids, for somebody who doesn't know where they are kept.
struct Delegate
{
    using LookupFunction = VariableSet *(*)(u64 target, NameHash set);

    LookupFunction mLookup = nullptr;
    u64 mTarget = 0; // for mLookup: an entity's id in a delegate that is kept, else also an address

    /// Null when there is none.
    VariableSet *Lookup(NameHash set) const { return mLookup ? mLookup(mTarget, set) : nullptr; }
    bool operator==(const Delegate &) const = default;
};

class TypedValue
{
public:
    constexpr TypedValue() = default;
    ~TypedValue() { ReleaseTypedValue(); }
    /// The copy of a list is empty when there is no memory.
    TypedValue(const TypedValue &other) { CopyFrom(other); }
    TypedValue(TypedValue &&other) noexcept { TakeFrom(other); }
    TypedValue &operator=(const TypedValue &other);
    TypedValue &operator=(TypedValue &&other) noexcept;

    ValueKind TypeCode() const { return mKind; }
    bool IsEmpty() const { return mKind == ValueKind::None; }
    /// Of the same kind and with the same contents. Floats are compared as such: not a number differs from itself.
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
    /// Takes the elements over. False, and the value is empty, when there is no memory.
    bool AssignListValue(DynamicArray<TypedValue> &&elements);

    // False, and the result stays as it was, for a value of another kind.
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
    /// Null for a value of another kind.
    DynamicArray<TypedValue> *GetListValue() const { return mKind == ValueKind::List ? mList : nullptr; }

private:
    template <class T>
    void Assign(ValueKind kind, const T &value)
    {
        static_assert(sizeof(T) <= sizeof(mBytes));
        const T copy = value; // which may be part of the list that goes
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

/// A new value: MakeValue(&TypedValue::AssignIntValue, 5). The usual kinds have names of their own.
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

/// Replaces the value by one that was stored. A form that isn't known fails the stream.
void ReadTypedValue(Stream &stream, TypedValue &value);
void WriteTypedValue(Stream &stream, const TypedValue &value);
/// The form of old data, which has no version and knows fewer kinds. Others leave the value as it was.
void ReadLegacyTypedValue(Stream &stream, TypedValue &value);

/// False, and the value stays as it was, for a text.
bool ConvertBlueprintAttribute(const AttributeValue &attribute, TypedValue &value);
}
