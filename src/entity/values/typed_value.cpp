#include "entity/values/typed_value.h"

#include "core/containers/dynamic_array.h"
#include "core/streams/record_fields.h"
#include "resources/blueprints/blueprints.h"

#include <cstring>

namespace Kovra
{
namespace
{
struct KindForm
{
    u8 mStoredBytes = 0;
    u8 mComparedBytes = 0;
    bool mIsFloat = false;
};
}

static constexpr KindForm kKindForms[] = {
    {},             // None
    {0, 4},         // Handle
    {4, 4},         // Int
    {4, 4, true},   // Float
    {1, 1},         // Bool
    {},             //
    {12, 12, true}, // Vector3
    {8, 8},         // AttributeRef
    {12, 12},       // AttributeEntryRef
    {2, 2},         // Short
    {1, 1},         // Byte
    {4, 4},         // EntityId
    {8, 4},         // AssetRef: the type isn't always known
    {8, 8},         // VariableRef
    {8, 8},         // EntityRef
    {},             //
    {16, 16, true}, // FourWord
    {8, 8},         // Enum
    {},             // List
    {0, 16},        // Delegate
};
static constexpr u32 kKindCount = sizeof(kKindForms) / sizeof(KindForm);
static_assert(sizeof(Delegate) == 16);

static constexpr u32 kAssetWithoutType = 5; // how assets were stored before they had a type

// The first version's name for one type of assets, and its replacement.
static constexpr u32 kFirstAssetType = 1;
static constexpr NameHash kFirstAssetTypeName = 0xC14CFFC2;

TypedValue &TypedValue::operator=(const TypedValue &other)
{
    if (this != &other)
    {
        *this = TypedValue(other);
    }
    return *this;
}

TypedValue &TypedValue::operator=(TypedValue &&other) noexcept
{
    TypedValue taken(std::move(other)); // the other one may be part of the list that goes
    ReleaseTypedValue();
    TakeFrom(taken);
    return *this;
}

void TypedValue::CopyFrom(const TypedValue &other)
{
    if (other.mKind != ValueKind::List)
    {
        std::memcpy(mBytes, other.mBytes, sizeof(mBytes));
        mKind = other.mKind;
        return;
    }
    DynamicArray<TypedValue> elements;
    if (elements.CopyArray(*other.mList))
    {
        AssignListValue(std::move(elements));
    }
}

bool TypedValue::AssignListValue(DynamicArray<TypedValue> &&elements)
{
    auto *list = new (std::nothrow) DynamicArray<TypedValue>(std::move(elements));
    ReleaseTypedValue();
    if (list)
    {
        mList = list;
        mKind = ValueKind::List;
    }
    return list != nullptr;
}

void TypedValue::DeleteList()
{
    delete mList;
}

static bool HaveEqualFloats(const u8 *a, const u8 *b, u32 size)
{
    f32 first[4] = {}, second[4] = {};
    std::memcpy(first, a, size);
    std::memcpy(second, b, size);
    return first[0] == second[0] && first[1] == second[1] && first[2] == second[2] && first[3] == second[3];
}

static bool HaveEqualElements(const DynamicArray<TypedValue> &a, const DynamicArray<TypedValue> &b)
{
    bool isEqual = a.GetCount() == b.GetCount();
    for (u32 i = 0; isEqual && i < a.GetCount(); ++i)
    {
        isEqual = a[i].Equals(b[i]);
    }
    return isEqual;
}

bool TypedValue::Equals(const TypedValue &other) const
{
    if (mKind != other.mKind)
    {
        return false;
    }
    if (mKind == ValueKind::List)
    {
        return HaveEqualElements(*mList, *other.mList);
    }
    const KindForm &form = kKindForms[static_cast<u32>(mKind)];
    return form.mIsFloat ? HaveEqualFloats(mBytes, other.mBytes, form.mComparedBytes)
                         : std::memcmp(mBytes, other.mBytes, form.mComparedBytes) == 0;
}

void TypedValue::ReadList(Stream &stream)
{
    DynamicArray<TypedValue> elements;
    const auto readElement = [&]
    {
        TypedValue element;
        ReadTypedValue(stream, element);
        return element;
    };
    ReadStoredArray(stream, elements, 8, readElement);
    AssignListValue(std::move(elements));
}

void TypedValue::ReadPayload(Stream &stream, u32 kind)
{
    const u32 size = kind < kKindCount ? kKindForms[kind].mStoredBytes : 0;
    if (size == 0)
    {
        return;
    }
    ReleaseTypedValue();
    ReadStreamBytes(stream, size, mBytes);
    mKind = static_cast<ValueKind>(kind);
    if (mKind == ValueKind::Bool)
    {
        mBytes[0] = mBytes[0] != 0;
    }
}

void ReadTypedValue(Stream &stream, TypedValue &value)
{
    RecordScope scope(stream);
    value.ReleaseTypedValue();
    const u32 version = ReadStreamU32(stream);
    if (version > 1)
    {
        stream.Fail("a value of an unknown version");
    }
    if (stream.HasFailed())
    {
        return;
    }
    const u32 kind = ReadStreamU32(stream);
    if (kind == kAssetWithoutType)
    {
        value.AssignAssetRefValue({ReadStreamU32(stream), 0});
        return;
    }
    if (kind == static_cast<u32>(ValueKind::List))
    {
        value.ReadList(stream);
        return;
    }
    value.ReadPayload(stream, kind);
    AssetRefValue asset;
    if (version == 0 && value.GetAssetRefValue(asset) && asset.mType == kFirstAssetType)
    {
        value.AssignAssetRefValue({asset.mName, kFirstAssetTypeName});
    }
}

void ReadLegacyTypedValue(Stream &stream, TypedValue &value)
{
    const u32 kind = ReadStreamU32(stream);
    if (kind == kAssetWithoutType || kind == static_cast<u32>(ValueKind::AssetRef))
    {
        value.AssignAssetRefValue({ReadStreamU32(stream), 0});
    }
    else if (kind < static_cast<u32>(ValueKind::AssetRef))
    {
        value.ReadPayload(stream, kind);
    }
}

void WriteTypedValue(Stream &stream, const TypedValue &value)
{
    WriteStreamU32(stream, 1);
    WriteStreamU32(stream, static_cast<u32>(value.mKind));
    if (value.mKind != ValueKind::List)
    {
        WriteStreamBytes(stream, kKindForms[static_cast<u32>(value.mKind)].mStoredBytes, value.mBytes);
        return;
    }
    WriteStreamU32(stream, value.mList->GetCount());
    for (const TypedValue &element : *value.mList)
    {
        WriteTypedValue(stream, element);
    }
}

void TransferFields(RecordFields &fields, const TypedValue &value)
{
    fields.With(ReadTypedValue, WriteTypedValue, value);
}

bool ConvertBlueprintAttribute(const AttributeValue &attribute, TypedValue &value)
{
    switch (attribute.mKind)
    {
    case AttributeKind::Integer:
        value.AssignIntValue(attribute.mInteger);
        return true;
    case AttributeKind::Float:
        value.AssignFloatValue(attribute.mFloat);
        return true;
    case AttributeKind::Boolean:
        value.AssignBoolValue(attribute.mBool);
        return true;
    case AttributeKind::Hash:
        value.AssignAssetRefValue({attribute.mHash, 0});
        return true;
    case AttributeKind::String:
        break;
    }
    return false;
}
}
