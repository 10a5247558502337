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

/// Reads a text that is stored with its length and without a terminator.
template <typename Char>
static void ReadCountedText(Stream &stream, DynamicArray<Char> &text)
{
    const u32 length = ReadStreamCount(stream, sizeof(Char));
    if (!text.ReserveArray(length + 1))
    {
        return stream.Fail("no memory for a text");
    }
    for (u32 i = 0; i < length; ++i)
    {
        text.AppendToArray(ReadStreamValue<Char>(stream));
    }
    text.AppendToArray(0);
}

static void ReadValue(Stream &stream, u32 version, GUIProperty &property)
{
    switch (property.mKind)
    {
    case GUIProperty::Kind::WideText:
        return ReadCountedText(stream, property.mWideText);
    case GUIProperty::Kind::Text:
    {
        DynamicArray<char> text;
        ReadCountedText(stream, text);
        property.mText.AssignText(text.GetData());
        return;
    }
    case GUIProperty::Kind::Texture:
    {
        char name[256];
        ReadStreamString(stream, name, sizeof(name));
        return property.SetTexture(name);
    }
    default:
        ReadStreamBytes(stream, GetWordCount(property.mKind) * 4, property.mWords);
        if (property.mKind == GUIProperty::Kind::Vector2 && version < 2)
        {
            ReadStreamU32(stream);
        }
    }
}

void ReadGUIProperty(Stream &stream, GUIProperty &property)
{
    const u32 version = ReadRecordVersion(stream, 3);
    if (version >= 1)
    {
        ReadConditionList(stream, property.mConditions);
    }
    property.mStateMask = ReadStreamU32(stream);
    property.mType = static_cast<GUIPropertyType>(ReadStreamU32(stream));
    property.mKind = static_cast<GUIProperty::Kind>(ReadStreamU32(stream));
    if (version < 3 && property.mType == GUIPropertyType::TextKey)
    {
        // Without a category, this is a text key, whatever kind is stored.
        property.mKind = GUIProperty::Kind::TextKey;
        property.mWords[1] = ReadStreamU32(stream);
        return;
    }
    ReadValue(stream, version, property);
}

static void WriteValue(Stream &stream, const GUIProperty &property)
{
    switch (property.mKind)
    {
    case GUIProperty::Kind::WideText:
    {
        const u32 count = property.mWideText.GetCount();
        const u32 length = count > 0 ? count - 1 : 0;
        WriteStreamU32(stream, length);
        WriteStreamBytes(stream, length * sizeof(char16_t), property.mWideText.GetData());
        return;
    }
    case GUIProperty::Kind::Text:
        WriteStreamU32(stream, property.mText.GetLength());
        WriteStreamBytes(stream, property.mText.GetLength(), property.mText.GetText());
        return;
    case GUIProperty::Kind::Texture:
        WriteStreamString(stream, property.mText.GetText() ? property.mText.GetText() : "");
        return;
    default:
        WriteStreamBytes(stream, GetWordCount(property.mKind) * 4, property.mWords);
    }
}

void WriteGUIProperty(Stream &stream, const GUIProperty &property)
{
    WriteStreamU32(stream, 3);
    WriteConditionList(stream, property.mConditions);
    WriteStreamU32(stream, property.mStateMask);
    WriteStreamU32(stream, static_cast<u32>(property.mType));
    WriteStreamU32(stream, static_cast<u32>(property.mKind));
    WriteValue(stream, property);
}
}
