#include "gui/elements/status_text_element.h"

#include "core/streams/maths_io.h"
#include "core/text/name_hash.h"
#include "gui/core/object_records.h"
#include "gui/draw2d/text_layout.h"
#include "gui/elements/draw_overrides.h"
#include "resources/text/text_tables.h"

namespace Kovra
{
void StatusTextElement::Update(f32 seconds)
{
    GUIElement::Update(seconds);
    const i32 value = mVariable.GetBoundInt();
    mShownEntry = -1;
    for (u32 i = 0; mShownEntry == -1 && i < mEntries.GetCount(); ++i)
    {
        if (CompareValues(mEntries[i].mCompare, value, mEntries[i].mValue))
        {
            mShownEntry = static_cast<i32>(i);
        }
    }
}

void StatusTextElement::DrawContent(u32 drawMask, const Rect &rect)
{
    const Entry entry = mShownEntry >= 0 ? mEntries[mShownEntry] : Entry();
    const bool hasText = entry.mTextCategory != 0 && entry.mTextKey != 0;
    TextStyle style;
    TextDrawValues values = GetTextValues(rect, style);
    values.mColour = PackColourARGB(entry.mColour);
    values.mText = hasText ? FindText(entry.mTextCategory, entry.mTextKey) : nullptr;
    values.mTextCategory = entry.mTextCategory;
    ApplyStatusTextOverrides(*this, drawMask, values);
    if (!values.mText || values.mSize == 0 || !BeginText(values))
    {
        return;
    }
    const Vector2 scale = GetPlaceScale();
    TextRequest request{.mText = values.mText,
                        .mLayout = &values.mRect,
                        .mClip = &values.mRect,
                        .mX = values.mOffset.x * scale.x,
                        .mY = values.mOffset.y * scale.y,
                        .mSize = values.mSize,
                        .mColour = values.mColour,
                        .mFlags = values.mTextFlags | kTextInRect | (values.mOffset.x == 0 ? u32(kTextWrap) : 0)};
    DrawStyledText(values, request);
}

void StatusTextElement::CopyFrom(const GUIObject &source)
{
    GUIElement::CopyFrom(source);
    StatusTextElement::CopyPart(source, Part::Settings);
}

void StatusTextElement::CopyPart(const GUIObject &source, Part part)
{
    GUIElement::CopyPart(source, part);
    if (part == Part::Settings && &source != this && source.GetGUIObjectType() == GUIType::StatusText)
    {
        const StatusTextElement &text = static_cast<const StatusTextElement &>(source);
        CopyTextSettings(text);
        mVariable.CopyVariableRef(text.mVariable);
        mShownEntry = -1;
        if (!mEntries.CopyArray(text.mEntries))
        {
            mEntries.ClearBuffer();
        }
    }
}

void StatusTextElement::Read(Stream &stream, u32 version)
{
    GUIElement::Read(stream, version);
    if (version <= 1)
    {
        char name[1024];
        ReadStreamString(stream, name, sizeof(name));
        mFontName = HashName(name);
    }
    else
    {
        mFontName = ReadStreamU32(stream);
    }
    mSize = ReadStreamF32(stream);
    mTextFlags = ReadStreamU32(stream);
    mVariable.ReadVariableBinding(stream);
    const u32 count = ReadStreamCount(stream, 28);
    if (!mEntries.ReserveArray(count))
    {
        return stream.Fail("no memory for a status text");
    }
    for (u32 i = 0; i < count; ++i)
    {
        Entry entry;
        entry.mCompare = static_cast<GUICompare>(ReadStreamU32(stream));
        entry.mValue = ReadStreamI32(stream);
        entry.mTextCategory = version >= 1 ? ReadStreamU32(stream) : HashName("menu");
        entry.mTextKey = ReadStreamU32(stream);
        entry.mColour = ReadVector4(stream);
        mEntries.AppendToArray(entry);
    }
    ReadChildObjects(stream, *this);
    if (version >= 3)
    {
        ReadReveal(stream);
    }
    if (version >= 4)
    {
        ReadStyle(stream);
    }
}

void StatusTextElement::Write(Stream &stream) const
{
    GUIElement::Write(stream);
    WriteStreamU32(stream, mFontName);
    WriteStreamF32(stream, mSize);
    WriteStreamU32(stream, mTextFlags);
    mVariable.WriteVariableBinding(stream);
    WriteStreamU32(stream, mEntries.GetCount());
    for (const Entry &entry : mEntries)
    {
        WriteStreamU32(stream, static_cast<u32>(entry.mCompare));
        WriteStreamI32(stream, entry.mValue);
        WriteStreamU32(stream, entry.mTextCategory);
        WriteStreamU32(stream, entry.mTextKey);
        WriteVector4(stream, entry.mColour);
    }
    WriteChildObjects(stream, *this);
    WriteRevealAndStyle(stream);
}
}
