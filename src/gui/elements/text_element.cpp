#include "gui/elements/text_element.h"

#include "core/streams/maths_io.h"
#include "core/text/name_hash.h"
#include "core/text/wide_text.h"
#include "gui/core/object_records.h"
#include "gui/core/object_types.h"
#include "gui/draw2d/button_glyphs.h"
#include "gui/draw2d/fonts.h"
#include "gui/draw2d/text_layout.h"
#include "gui/elements/draw_overrides.h"
#include "gui/elements/text_reveal.h"
#include "resources/text/text_tables.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
static constexpr NameHash kMenuCategory = HashName("menu");

/// Longer texts aren't cut to their place.
static constexpr u32 kMostCutText = 128;
static constexpr u32 kCutTextSize = kMostCutText + 4; // with dots and a colour code

TextElement::TextElement() : BaseTextElement(GUIType::Text), mTextCategory(kMenuCategory)
{
    mTextFlags = kTextScaled | kTextWrap;
}

void TextElement::SetTextElementText(const char16_t *text)
{
    if (!text)
    {
        return;
    }
    if (mReveal && (mText.IsEmpty() || CompareWideNoCase(mText.GetData(), text) != 0))
    {
        mReveal->Restart();
    }
    const u32 size = GetWideTextLength(text) + 1;
    if (text != mText.GetData() && mText.ReserveArray(size))
    {
        mText.TruncateArray(0);
        for (u32 i = 0; i < size; ++i)
        {
            mText.AppendToArray(text[i]);
        }
    }
}

void TextElement::ClearTextElementText()
{
    if (!mText.IsEmpty() && mReveal)
    {
        mReveal->Restart();
    }
    mText.TruncateArray(0); // commands that fill a text may fail and succeed in turn
}

void TextElement::SetTextKey(NameHash category, NameHash key)
{
    if (mReveal && (category != mTextCategory || key != mTextKey))
    {
        mReveal->Restart();
    }
    mTextCategory = category;
    mTextKey = key;
    ClearTextElementText();
}

const char16_t *TextElement::GetShownText() const
{
    return !mText.IsEmpty() ? mText.GetData() : mTextKey != 0 ? FindText(mTextCategory, mTextKey) : nullptr;
}

/// Returns as much of the text as there is room for, followed by "...".
static const char16_t *CutToWidth(const TextDrawValues &values, f32 width, char16_t (&buffer)[kCutTextSize])
{
    const char16_t *text = values.mText;
    const auto measure = [&](u32 count) { return MeasureLineWidth(text, values.mSize, count, values.mTextFlags); };
    const u32 length = GetWideTextLength(text);
    if (length >= kMostCutText || measure(length) <= width)
    {
        return text;
    }
    width -= MeasureLineWidth(u"...", values.mSize * GetTextSizePrefix(text));
    u32 fitting = 0;
    for (u32 tooMany = length; tooMany - fitting > 1;)
    {
        const u32 middle = (fitting + tooMany) / 2;
        (measure(middle) <= width ? fitting : tooMany) = middle;
    }
    // The end of a coloured part must not be lost, or the colour would go on in the next texts.
    char16_t ending[] = {'.', '.', '.', 0, 0};
    for (u32 i = fitting; i < length; ++i)
    {
        ending[3] = IsTextColourCode(text[i]) ? text[i] : ending[3];
    }
    std::copy(ending, std::end(ending), std::copy_n(text, fitting, buffer));
    return buffer;
}

void TextElement::DrawContent(u32 drawMask, const Rect &rect)
{
    TextStyle style;
    Rect clip;
    TextDrawValues values = GetTextValues(rect, style);
    values.mText = GetShownText();
    values.mTextCategory = mTextCategory;
    values.mTickerSpeed = mTickerSpeed;
    values.mClipRect = mClipToParent && GetClipRect(clip) ? &clip : nullptr;
    ApplyTextOverrides(*this, drawMask, values);
    if ((!values.mText && mCaret < 0) || !BeginText(values))
    {
        return;
    }
    const Vector2 scale = GetPlaceScale();
    const f32 offset = values.mOffset.x * scale.x;
    const f32 speed = values.mTickerSpeed * scale.x;
    const bool isTicking = mTicker.Step(values.mText, values.mSize, values.mTextFlags, values.mRect, speed, offset);
    char16_t buffer[kCutTextSize];
    if (values.mText && !isTicking && !(values.mTextFlags & kTextWrap))
    {
        const f32 width = values.mRect.mMax.x - values.mRect.mMin.x - offset;
        values.mText = CutToWidth(values, width, buffer);
    }
    // From an offset on, a text stays on one line.
    const u32 flags = offset == 0 ? values.mTextFlags : values.mTextFlags & ~u32(kTextWrap);
    TextRequest request{.mText = values.mText,
                        .mLayout = &values.mRect,
                        .mClip = values.mClipRect ? values.mClipRect : &values.mRect,
                        .mX = offset,
                        .mY = values.mOffset.y * scale.y,
                        .mLineSpacing = mLineSpacing,
                        .mSize = values.mSize,
                        .mColour = values.mColour,
                        .mFlags = flags | kTextInRect,
                        .mCaret = mCaret};
    DrawStyledText(values, request, isTicking ? &mTicker : nullptr);
}

/// Returns where the text is aligned in its rectangle: 0 is the left or upper edge, 1 the right or lower one.
static Vector2 GetTextPivot(u32 flags)
{
    return {flags & kTextCentre  ? 0.5f
            : flags & kTextRight ? 1.0f
                                 : 0,
            flags & kTextMiddle   ? 0.5f
            : flags & kTextBottom ? 1.0f
                                  : 0};
}

Rect TextElement::GetScreenRect()
{
    const char16_t *text = GetShownText();
    SelectFont(FindFontByHash(mFontName));
    const f32 size = GetDrawSize();
    const u32 flags = mTextFlags | kTextInRect;
    const Vector2 covered{MeasureTextWidth(text, mRect, size, flags),
                          MeasureTextHeight(text, mRect, mLineSpacing, size, flags)};
    const Vector2 spare = GetRectSize(mRect) - covered;
    const Vector2 pivot = GetTextPivot(mTextFlags);
    const Vector2 corner = mRect.mMin + Vector2{spare.x * pivot.x, spare.y * pivot.y};
    return {corner, corner + covered};
}

bool TextElement::ContainsPoint(const Vector2 &point) const
{
    if (IsFullyHidden())
    {
        return false;
    }
    SelectFont(FindFontByHash(mFontName));
    const f32 width = MeasureLineWidth(GetShownText(), GetDrawSize(), ~0u, mTextFlags);
    const f32 spare = GetRectWidth(mRect) - width;
    Rect place = mRect;
    if (spare > 0)
    {
        place.mMin.x += spare * GetTextPivot(mTextFlags).x;
        place.mMax.x = place.mMin.x + width;
    }
    return RectContains(place, point);
}

ConsoleSink TextElement::GetPopulateCallback() const
{
    return [](const char16_t *text)
    {
        TextElement *target = AsText(GetPopulateTarget());
        if (target && text)
        {
            target->SetTextElementText(text);
        }
        else if (target)
        {
            target->ClearTextElementText();
        }
        return true;
    };
}

bool TextElement::OnShow(const GUIEvent &)
{
    mTicker.Restart();
    return false;
}

void TextElement::CopyFrom(const GUIObject &source)
{
    GUIElement::CopyFrom(source);
    TextElement::CopyPart(source, Part::Settings);
}

void TextElement::CopyPart(const GUIObject &source, Part part)
{
    GUIElement::CopyPart(source, part);
    const TextElement *text = AsText(source);
    if (text && part == Part::TextStyle)
    {
        CopyTextStyle(*text);
    }
    else if (text && text != this && part == Part::Settings)
    {
        SetTextKey(text->mTextCategory, text->mTextKey);
        SetTextElementText(text->GetTextElementText());
        mLineSpacing = text->mLineSpacing;
        mTickerSpeed = text->mTickerSpeed;
        CopyTextSettings(*text);
    }
}

/// Reads a text of version 5 or older, which is stored in the page itself.
static void ReadOwnText(Stream &stream, u32 version, TextElement &element)
{
    char16_t wide[1024] = {};
    if (version <= 3)
    {
        char narrow[1024];
        ReadStreamString(stream, narrow, sizeof(narrow));
        WidenText(wide, narrow, 1024);
    }
    else
    {
        const u32 length = ReadStreamCount(stream, 2);
        const u32 kept = length < 1023 ? length : 1023;
        ReadStreamBytes(stream, kept * 2, wide);
        SkipStreamBytes(stream, (length - kept) * 2);
    }
    if (wide[0])
    {
        element.SetTextElementText(wide);
    }
}

void TextElement::TransferFields(RecordFields &fields, u32 version) const
{
    GUIElement::TransferFields(fields, version);
    fields.If(version >= 6, mTextCategory);
    if (version < 6)
    {
        ReadOwnText(fields.GetStream(), version, fields.Edit(*this));
    }
    if (const u32 key = version >= 2 ? fields.Value(mTextKey) : 0; key != 0 && fields.IsReading())
    {
        fields.Edit(*this).SetTextKey(mTextCategory, key);
    }
    TransferFont(fields, version >= 8);
    fields.If(version >= 1, mSize);
    fields.If(version >= 3, mTextFlags);
    fields.If(version >= 5, mTickerSpeed);
    fields.Set(mTextFlags, version < 5 ? mTextFlags | kTextWrap : mTextFlags);
    fields.If(version >= 7, mLineSpacing);
    fields.If(version >= 10, mOffset);
    TransferChildren(fields, *this);
    if (version >= 11)
    {
        TransferReveal(fields);
    }
    if (version >= 12)
    {
        TransferStyle(fields);
    }
}

TextElement *CreateTextElement(GUIObject &parent, const Rect &place, const char16_t *text, const char *font,
                               const Vector4 *colour)
{
    TextElement *element = AsText(CreateChildObject(parent, GUIType::Text, place, colour));
    if (element)
    {
        element->SetTextElementText(text);
        element->SetTextElementFont(font);
    }
    return element;
}
}
