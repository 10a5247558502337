#include "entity/values/variable_set.h"

#include "core/streams/record_fields.h"

namespace Kovra
{
static constexpr u32 kVersion = 7;

u32 ConvertLegacyEntityType(u32 code)
{
    switch (code)
    {
    case 1:
        return 78; // volume trigger
    case 2:
        return 53; // node
    case 5:
        return 89; // spawn controller
    case 1000:
        return 0x8001; // actor
    case 1001:
        return 0x800F; // tactical node
    default:
        return 2; // physical object
    }
}

static void ConvertLegacyEntityRef(TypedValue &value)
{
    EntityRefValue entity;
    if (value.GetEntityRefValue(entity))
    {
        value.AssignEntityRefValue({entity.mEntity, ConvertLegacyEntityType(entity.mClass)});
    }
}

bool VariableSet::LoadVariableSet(Stream &stream)
{
    ClearVariableSet();
    const u32 version = ReadStreamU32(stream);
    if (version < 5 || version > kVersion)
    {
        stream.Fail("a set of variables of an unknown version");
        return false;
    }
    mId = ReadStreamU32(stream);
    if (version == 5)
    {
        SkipStreamBytes(stream, 4);
    }
    ReadStreamString(stream, mName);
    ReadStreamString(stream, mSecondName);
    ReadStreamString(stream, nullptr, 0);

    const i32 count = ReadStreamI32(stream);
    for (u32 i = count > 0 ? CheckStreamCount(stream, static_cast<u32>(count), 16) : 0; i > 0; --i)
    {
        const NameHash name = ReadStreamU32(stream);
        TypedValue value;
        ReadTypedValue(stream, value);
        if (version < kVersion)
        {
            ConvertLegacyEntityRef(value);
        }
        DynamicString text;
        ReadStreamString(stream, text);
        if (stream.HasFailed())
        {
            break;
        }
        InsertVariable(name, std::move(value), text.GetText());
    }
    return !stream.HasFailed();
}

void VariableSet::SaveVariableSet(Stream &stream) const
{
    WriteStreamU32(stream, kVersion);
    WriteStreamU32(stream, mId);
    WriteStreamString(stream, mName.GetText());
    WriteStreamString(stream, mSecondName.GetText());
    WriteStreamString(stream, "dummy");
    WriteStreamU32(stream, mVariables.GetCount());
    for (const auto &variable : mVariables)
    {
        WriteStreamU32(stream, variable.mKey);
        WriteTypedValue(stream, variable.mValue.mValue);
        WriteStreamString(stream, variable.mValue.mName.GetText());
    }
}

void VariableSet::TransferFields(RecordFields &fields) const
{
    if (!fields.IsReading())
    {
        SaveVariableSet(fields.GetStream());
    }
    else if (!fields.Edit(*this).LoadVariableSet(fields.GetStream()))
    {
        fields.Fail("damaged variables");
    }
}

bool VariableSet::CopyVariableSet(const VariableSet &source)
{
    if (this == &source)
    {
        return true;
    }
    ClearVariableSet();
    mId = source.mId;
    bool isWhole = mName.AssignText(source.mName.GetText()) && mSecondName.AssignText(source.mSecondName.GetText());
    for (const auto &variable : source.mVariables)
    {
        isWhole = isWhole && InsertVariable(variable.mKey, variable.mValue.mValue, variable.mValue.mName.GetText());
    }
    return isWhole;
}

void VariableSet::ClearVariableSet()
{
    mVariables.ClearTreeMap();
    mName.FreeString();
    mSecondName.FreeString();
}

TypedValue *VariableSet::FindVariable(NameHash name) const
{
    Variable *variable = mVariables.FindTreeMapEntry(name);
    return variable ? &variable->mValue : nullptr;
}

bool VariableSet::ReadVariable(NameHash name, TypedValue &outValue) const
{
    const TypedValue *variable = FindVariable(name);
    if (variable)
    {
        outValue = *variable;
    }
    return variable != nullptr;
}

bool VariableSet::WriteVariable(NameHash name, const TypedValue &value)
{
    TypedValue *variable = FindVariable(name);
    if (!variable || variable->TypeCode() != value.TypeCode())
    {
        return false;
    }
    *variable = value;
    return true;
}

TypedValue *VariableSet::InsertVariable(NameHash name, TypedValue value, const char *text)
{
    Variable *variable = mVariables.InsertTreeMapEntry(name, {std::move(value), DynamicString(text)});
    return variable ? &variable->mValue : nullptr;
}
}
