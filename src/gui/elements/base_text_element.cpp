#include "gui/elements/base_text_element.h"

#include "core/streams/primitives.h"
#include "core/streams/record_fields.h"
#include "core/text/name_hash.h"
#include "gui/draw2d/glyph_batch.h"
#include "gui/draw2d/text_ticker.h"
#include "gui/elements/draw_overrides.h"
#include "gui/elements/text_reveal.h"
#include "resources/fonts/fonts.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
BaseTextElement::~BaseTextElement()
{
    delete mReveal;
    delete mStyle;
}

void BaseTextElement::SetTextElementFont(const char *name)
{
    mFontName = HashName(name);
}

void BaseTextElement::SetTextRevealEnabled(bool isOn)
{
    if (isOn && !mReveal)
    {
        mReveal = new TextRevealEffect;
    }
    else if (!isOn)
    {
        delete mReveal;
        mReveal = nullptr;
    }
}

TextStyle &BaseTextElement::GetOrCreateStyle()
{
    if (!mStyle)
    {
        mStyle = new TextStyle;
    }
    return *mStyle;
}

Vector2 BaseTextElement::GetPlaceScale() const
{
    const Vector2 designed = GetRectSize(mDesignRect);
    const Vector2 size = GetRectSize(mRect);
    return designed.x > 0 && designed.y > 0 ? Vector2{size.x / designed.x, size.y / designed.y} : Vector2{1, 1};
}

f32 BaseTextElement::GetSizeScale() const
{
    const Vector2 scale = GetPlaceScale();
    return mTextFlags & kTextScaled ? std::min(scale.x, scale.y) : 1;
}

TextDrawValues BaseTextElement::GetTextValues(const Rect &rect, TextStyle &style) const
{
    TextDrawValues values;
    values.mRect = {{std::trunc(rect.mMin.x), std::trunc(rect.mMin.y)}, rect.mMax};
    values.mColour = PackColourARGB(mColour);
    values.mBlendMode = mBlendMode;
    values.mSizeScale = GetSizeScale();
    values.mSize = GetDrawSize();
    values.mOffset = mOffset;
    values.mTextFlags = mTextFlags;
    values.mFont = FindFontByHash(mFontName);
    if (mStyle)
    {
        style = *mStyle;
        values.mStyle = &style;
    }
    return values;
}

bool BaseTextElement::BeginText(const TextDrawValues &values)
{
    const BlendMode mode = static_cast<BlendMode>(values.mBlendMode);
    const bool needsAlpha = mode == BlendMode::Alpha || mode == BlendMode::Additive;
    const PictureSize picture = GetPictureSize();
    const Rect &rect = values.mRect;
    const bool isOnScreen =
        rect.mMax.x >= 0 && rect.mMin.x <= picture.mWidth && rect.mMax.y >= 0 && rect.mMin.y <= picture.mHeight;
    if (!isOnScreen || (needsAlpha && values.mColour >> 24 == 0))
    {
        return false;
    }
    SelectFont(values.mFont);
    return true;
}

static void DrawOnce(const TextRequest &request, const TextTicker *ticker)
{
    if (ticker)
    {
        ticker->Draw(request);
    }
    else
    {
        DrawText2D(request);
    }
}

/// Draws only the glow: with this threshold, no pixel counts as inside a letter.
static void DrawGlow(const TextRequest &request, const TextTicker *ticker, TextStyle style)
{
    style.mEdgeThreshold = 1;
    style.mOutline = false;
    const TextStyleScope scope(style);
    DrawOnce(request, ticker);
}

static void DrawShadow(const TextRequest &request, const TextTicker *ticker, TextStyle style)
{
    style.mGlow = true;
    style.mGlowSoftness = style.mShadowSoftness;
    style.mGlowColour = style.mShadowColour;
    const Rect layout = GetMovedRect(*request.mLayout, style.mShadowOffset * request.mSize);
    TextRequest shadow = request;
    shadow.mLayout = &layout;
    DrawGlow(shadow, ticker, style);
}

static void DrawWithStyle(const TextRequest &request, const TextTicker *ticker, TextStyle style)
{
    if (style.mShadow)
    {
        DrawShadow(request, ticker, style);
    }
    if (style.mGlow && style.mGlowApart)
    {
        DrawGlow(request, ticker, style);
        style.mGlow = false;
    }
    const TextStyleScope scope(style);
    DrawOnce(request, ticker);
}

void BaseTextElement::DrawStyledText(const TextDrawValues &values, TextRequest &request, const TextTicker *ticker)
{
    if (mReveal && !mReveal->ApplyTo(request))
    {
        return;
    }
    const BlendMode before = SetBlendMode2D(static_cast<BlendMode>(values.mBlendMode));
    const Font *font = GetSelectedFont();
    if (values.mStyle && font && font->mHasDistanceField)
    {
        DrawWithStyle(request, ticker, *values.mStyle);
    }
    else
    {
        DrawOnce(request, ticker);
    }
    SetBlendMode2D(before);
}

void BaseTextElement::CopyTextStyle(const BaseTextElement &source)
{
    if (source.mStyle)
    {
        GetOrCreateStyle() = *source.mStyle;
    }
}

void BaseTextElement::CopyTextSettings(const BaseTextElement &source)
{
    mFontName = source.mFontName;
    mSize = source.mSize;
    mOffset = source.mOffset;
    mTextFlags = source.mTextFlags;
    SetTextRevealEnabled(source.mReveal != nullptr);
    if (source.mReveal)
    {
        *mReveal = *source.mReveal;
    }
    CopyTextStyle(source);
}

void BaseTextElement::TransferFont(RecordFields &fields, bool isHash) const
{
    if (isHash)
    {
        fields(mFontName);
        return;
    }
    char name[1024];
    ReadStreamString(fields.GetStream(), name, sizeof name);
    fields.Set(mFontName, HashName(name));
}

void BaseTextElement::TransferReveal(RecordFields &fields) const
{
    const bool hasReveal = fields.Value(mReveal != nullptr);
    if (fields.IsReading())
    {
        fields.Edit(*this).SetTextRevealEnabled(hasReveal);
    }
    if (mReveal)
    {
        fields(*mReveal);
    }
}

void BaseTextElement::TransferStyle(RecordFields &fields) const
{
    if (fields.Value(mStyle != nullptr))
    {
        fields(fields.IsReading() ? fields.Edit(*this).GetOrCreateStyle() : *mStyle);
    }
}
}
