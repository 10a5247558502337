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

void StatusTextElement::TransferFields(RecordFields &fields, u32 version) const
{
    GUIElement::TransferFields(fields, version);
    TransferFont(fields, version >= 2);
    fields(mSize, mTextFlags, mVariable);
    fields.List(mEntries,
                [&](const Entry &entry)
                {
                    fields(entry.mCompare, entry.mValue);
                    version >= 1 ? fields(entry.mTextCategory) : fields.Set(entry.mTextCategory, HashName("menu"));
                    fields(entry.mTextKey, entry.mColour);
                });
    TransferChildren(fields, *this);
    if (version >= 3)
    {
        TransferReveal(fields);
    }
    if (version >= 4)
    {
        TransferStyle(fields);
    }
}
}
