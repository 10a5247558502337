#include "gui/core/property.h"

#include "core/streams/primitives.h"
#include "core/text/wide_text.h"
#include "gui/core/object_records.h"
#include "resources/textures/texture_names.h"

namespace Kovra
{
void GUIProperty::SetInt(i32 value)
{
    mKind = Kind::Integer;
    mWords[0] = static_cast<u32>(value);
}

void GUIProperty::SetFloat(f32 value)
{
    mKind = Kind::Float;
    mFloats[0] = value;
}

void GUIProperty::SetVector2(const Vector2 &value)
{
    SetVector4({value.x, value.y, 0, 0});
    mKind = Kind::Vector2;
}

void GUIProperty::SetVector4(const Vector4 &value)
{
    mKind = Kind::Vector4;
    __builtin_memcpy(mFloats, &value, sizeof(mFloats));
}

void GUIProperty::SetRect(const Rect &rect)
{
    SetVector4({rect.mMin.x, rect.mMin.y, rect.mMax.x, rect.mMax.y});
    mKind = Kind::Rect;
}

void GUIProperty::SetText(const char *text)
{
    if (text && mText.AssignText(text))
    {
        mKind = Kind::Text;
    }
}

void GUIProperty::SetWideText(const char16_t *text)
{
    DynamicArray<char16_t> copy;
    if (!text || !copy.ReserveArray(GetWideTextLength(text) + 1))
    {
        return;
    }
    do
    {
        copy.AppendToArray(*text);
    } while (*text++);
    mWideText = std::move(copy);
    mKind = Kind::WideText;
}

void GUIProperty::SetTexture(const char *name)
{
    mKind = Kind::Texture;
    mTexture = AcquireTextureIndex(name ? name : "");
    mText.AssignText(name);
}

void GUIProperty::SetTextKey(NameHash category, NameHash key)
{
    mKind = Kind::TextKey;
    mWords[0] = category;
    mWords[1] = key;
}

bool DoesPropertyApply(const GUIProperty &property, u32 drawMask)
{
    return property.mStateMask & drawMask && EvaluateConditionList(property.mConditions);
}

void CopyGUIProperty(GUIProperty &property, const GUIProperty &source)
{
    if (&property == &source)
    {
        return;
    }
    CopyConditionList(property.mConditions, source.mConditions);
    property.mStateMask = source.mStateMask;
    property.mType = source.mType;
    property.mKind = source.mKind;
    __builtin_memcpy(property.mWords, source.mWords, sizeof(property.mWords));
    property.mWideText.ClearBuffer();
    if (!source.mWideText.IsEmpty())
    {
        (void)property.mWideText.CopyArray(source.mWideText);
    }
    property.mText.AssignText(source.mText.GetText());
    property.mTexture = source.mTexture;
}

/// Returns 0 for kinds that aren't stored as words.
static u32 GetWordCount(GUIProperty::Kind kind)
{
    switch (kind)
    {
    case GUIProperty::Kind::Unsigned:
    case GUIProperty::Kind::Integer:
    case GUIProperty::Kind::Float:
        return 1;
    case GUIProperty::Kind::Vector2:
    case GUIProperty::Kind::TextKey:
        return 2;
    case GUIProperty::Kind::Vector4:
    case GUIProperty::Kind::Rect:
        return 4;
    default:
        return 0;
    }
}

/// Transfers a text that is stored with its length and without a terminator.
template <typename Char>
static void TransferCountedText(RecordFields &fields, const DynamicArray<Char> &text)
{
    const u32 length = fields.Count(text.IsEmpty() ? 0 : text.GetCount() - 1, sizeof(Char));
    if (!fields.IsReading())
    {
        return WriteStreamBytes(fields.GetStream(), length * sizeof(Char), text.GetData());
    }
    DynamicArray<Char> &read = fields.Edit(text);
    if (!read.ReserveArray(length + 1))
    {
        return fields.Fail("no memory for a text");
    }
    for (u32 i = 0; i < length; ++i)
    {
        read.AppendToArray(ReadStreamValue<Char>(fields.GetStream()));
    }
    read.AppendToArray(0);
}

static void TransferValue(RecordFields &fields, u32 version, const GUIProperty &property)
{
    switch (property.mKind)
    {
    case GUIProperty::Kind::WideText:
        return TransferCountedText(fields, property.mWideText);
    case GUIProperty::Kind::Text:
        if (!fields.IsReading())
        {
            WriteStreamU32(fields.GetStream(), property.mText.GetLength());
            WriteStreamBytes(fields.GetStream(), property.mText.GetLength(), property.mText.GetText());
        }
        else
        {
            DynamicArray<char> text;
            TransferCountedText(fields, text);
            fields.Edit(property.mText).AssignText(text.GetData());
        }
        return;
    case GUIProperty::Kind::Texture:
        return fields.Text(property.mText.GetText(), [&](const char *name) { fields.Edit(property).SetTexture(name); });
    default:
        for (u32 i = 0; i < GetWordCount(property.mKind); ++i)
        {
            fields(property.mWords[i]);
        }
        fields.Unused(property.mKind == GUIProperty::Kind::Vector2 && version < 2 ? 4 : 0);
    }
}

void TransferFields(RecordFields &fields, const GUIProperty &property)
{
    const u32 version = fields.Version(3);
    fields.If(version >= 1, property.mConditions);
    fields(property.mStateMask, property.mType, property.mKind);
    if (version < 3 && property.mType == GUIPropertyType::TextKey)
    {
        // Without a category, this is a text key, whatever kind is stored.
        fields.Set(property.mKind, GUIProperty::Kind::TextKey);
        return fields(property.mWords[1]);
    }
    TransferValue(fields, version, property);
}
}
