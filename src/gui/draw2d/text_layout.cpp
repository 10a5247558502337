#include "gui/draw2d/text_layout.h"

#include "core/text/parse.h"
#include "core/text/wide_text.h"
#include "core/time/frame_timer.h"
#include "gui/draw2d/button_glyphs.h"
#include "gui/draw2d/glyph_batch.h"
#include "gui/draw2d/shaped_text.h"
#include "render/core/view.h"
#include "resources/fonts/fonts.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr f32 kNoLimit = 1e30f;

namespace
{
/// From the units of a request to pixels.
struct TextUnits
{
    Vector2 mScale{1, 1};
    Vector2 mOffset;

    explicit TextUnits(u32 flags)
    {
        const PictureSize size = GetPictureSize();
        if (flags & kTextInViewport)
        {
            const Rect &viewport = GetCurrentView().mViewport;
            mScale = {(viewport.mMax.x - viewport.mMin.x) * size.mWidth,
                      (viewport.mMax.y - viewport.mMin.y) * size.mHeight};
            mOffset = {viewport.mMin.x * size.mWidth, viewport.mMin.y * size.mHeight};
        }
        else if (flags & kTextInFractions)
        {
            mScale = {size.mWidth, size.mHeight};
        }
    }

    Vector2 ToPixels(const Vector2 &point) const
    {
        return {point.x * mScale.x + mOffset.x, point.y * mScale.y + mOffset.y};
    }
    Rect ToPixels(const Rect &rect) const { return {ToPixels(rect.mMin), ToPixels(rect.mMax)}; }
    f32 FromPixelsX(f32 x) const { return (x - mOffset.x) / mScale.x; }
    f32 FromPixelsY(f32 y) const { return (y - mOffset.y) / mScale.y; }
};

/// The size and position that follow from a request.
struct TextBlock
{
    Rect mLayout; // pixels
    Rect mClip;
    f32 mSize; // factor of the font's pixels
    f32 mLineHeight;
    f32 mLineStep;
    f32 mWrapWidth;
};
}

static bool IsEmptyRect(const Rect &rect)
{
    return !(rect.mMax.x > rect.mMin.x && rect.mMax.y > rect.mMin.y);
}

static TextBlock MakeTextBlock(const Font &font, const TextRequest &request, const TextUnits &units)
{
    const PictureSize picture = GetPictureSize();
    const Rect screen = {{0, 0}, {picture.mWidth, picture.mHeight}};
    const Rect *layout = request.mLayout ? request.mLayout : request.mClip;
    TextBlock block;
    block.mLayout = layout ? units.ToPixels(*layout) : screen;
    block.mClip = request.mClip ? units.ToPixels(*request.mClip) : screen;
    block.mSize = request.mSize * font.mScale * GetTextSizePrefix(request.mText);
    block.mLineHeight = font.mLineHeight * block.mSize;
    block.mLineStep = block.mLineHeight * request.mLineSpacing;
    block.mWrapWidth = request.mFlags & kTextWrap ? block.mLayout.mMax.x - block.mLayout.mMin.x : kNoLimit;
    return block;
}

/// Calls visit(first character, line) for each line. A text that ends with a line feed has an empty one behind it.
template <class Visit>
static void VisitLines(const ShapedText &text, f32 width, Visit &&visit)
{
    u32 first = 0;
    bool isLast = false;
    while (!isLast)
    {
        const TextLine line = FitShapedLine(text, first, width);
        isLast = line.mNext >= text.mCount &&
                 (text.mCount == 0 || text[text.mCount - 1].mCode != '\n' || first >= text.mCount);
        visit(first, line);
        first = line.mNext;
    }
}

static f32 GetBlockHeight(const ShapedText &text, const TextBlock &block)
{
    u32 lines = 0;
    VisitLines(text, block.mWrapWidth, [&lines](u32, const TextLine &) { ++lines; });
    return block.mLineHeight + static_cast<f32>(lines - 1) * block.mLineStep;
}

/// Rounds to a whole pixel, but stays inside the rectangle.
static f32 SnapToPixel(f32 value, f32 edge)
{
    const f32 snapped = std::round(value);
    return value >= edge && snapped < edge ? snapped + 1 : snapped;
}

/// Returns the upper left corner of the first line before horizontal alignment.
static Vector2 GetTextStart(const TextRequest &request, const TextBlock &block, const TextUnits &units,
                            const ShapedText &text, const Font &font)
{
    const bool isInRect = request.mFlags & kTextInRect;
    Vector2 start = isInRect ? Vector2{request.mX * units.mScale.x, request.mY * units.mScale.y}
                             : units.ToPixels(Vector2{request.mX, request.mY});
    if (isInRect)
    {
        start.x = block.mLayout.mMin.x + (request.mFlags & kTextWrap ? 0 : start.x);
        start.y += block.mLayout.mMin.y;
    }
    if (request.mFlags & (kTextMiddle | kTextBottom))
    {
        const f32 spare = (isInRect ? block.mLayout.mMax.y - block.mLayout.mMin.y : 0) - GetBlockHeight(text, block);
        start.y += request.mFlags & kTextBottom ? spare : spare / 2 + font.mBaseline * block.mSize;
    }
    if (request.mFlags & kTextSnapped)
    {
        start = {SnapToPixel(start.x, block.mLayout.mMin.x), SnapToPixel(start.y, block.mLayout.mMin.y)};
    }
    return start;
}

/// Returns true if the line is stretched to the layout's width.
static bool IsJustified(u32 flags, const TextLine &line)
{
    return flags & kTextJustify && !line.mEndsParagraph && line.mWords > 1;
}

static f32 GetLineStart(u32 flags, const TextBlock &block, f32 x, const TextLine &line)
{
    const f32 lineWidth = IsJustified(flags, line) ? std::max(block.mWrapWidth, line.mWidth) : line.mWidth;
    if (flags & (kTextCentre | kTextRight))
    {
        const f32 spare = (flags & kTextInRect ? block.mLayout.mMax.x - block.mLayout.mMin.x : 0) - lineWidth;
        x += flags & kTextCentre ? spare / 2 : spare;
        x = flags & kTextSnapped ? SnapToPixel(x, block.mLayout.mMin.x) : x;
    }
    return x;
}

namespace
{
/// Draws lines one after the other.
class TextPainter
{
public:
    TextPainter(const Font &font, const TextRequest &request, const TextBlock &block, const ShapedText &text)
        : mRequest(request), mBlock(block), mText(text), mFont(font),
          mPen(font, block.mSize, block.mClip,
               request.mFlags & kTextDarkShadow    ? TextShadow::Dark
               : request.mFlags & kTextLightShadow ? TextShadow::Light
                                                   : TextShadow::None)
    {
        const bool isCaretShown = request.mIsCaretSteady || (gFrameTimer.mMilliseconds & 512) == 0;
        mCaret = isCaretShown ? request.mCaret : -1;
    }

    /// Returns where the line ends.
    f32 DrawLine(u32 first, const TextLine &line, f32 x, f32 y);

    bool mIsDrawn = false;

private:
    void BeginColouredPart(char16_t code);
    void DrawCharacter(u32 index, u32 first, const TextLine &line, f32 x, f32 y);
    void DrawExtra(char16_t code, f32 x, f32 y)
    {
        mIsDrawn |= mPen.DrawGlyphQuad(FindGlyph(mFont, code), x, y, mRequest.mColour);
    }

    const TextRequest &mRequest;
    const TextBlock &mBlock;
    const ShapedText &mText;
    const Font &mFont;
    GlyphPen mPen;
    i32 mCaret;
};

/// Hands a line's spare width to its gaps, in whole pixels.
struct Justification
{
    f32 mSpare = 0;
    u32 mGaps = 0;

    f32 TakeGap()
    {
        if (mGaps == 0)
        {
            return 0;
        }
        const f32 share = mGaps > 1 ? std::round(mSpare / static_cast<f32>(mGaps)) : mSpare;
        mSpare -= share;
        --mGaps;
        return share;
    }
};
}

/// The colour lasts from one text to the next.
static u32 sPartColour = 0;
static bool sIsInColouredPart = false;

/// Begins a coloured part, or ends it if the code says so.
void TextPainter::BeginColouredPart(char16_t code)
{
    if (!(mRequest.mFlags & kTextMeasureOnly))
    {
        sIsInColouredPart = code < kLobbyColourCode + kEndOfColour;
        sPartColour = GetColourCharacterColour(code) & 0xFFFFFF;
    }
}

void TextPainter::DrawCharacter(u32 index, u32 first, const TextLine &line, f32 x, f32 y)
{
    const ShapedGlyph &shaped = mText[index];
    const u32 colour = sIsInColouredPart ? sPartColour | (mRequest.mColour & 0xFF000000) : mRequest.mColour;
    TextGlyph glyph = {shaped.mCode, colour, index, first, line.mNext};
    FoundGlyph found = shaped.mFound;
    if (mRequest.mFilter)
    {
        if (!mRequest.mFilter(glyph, mRequest.mFilterOwner))
        {
            return;
        }
        found = glyph.mCode != shaped.mCode ? FindGlyph(mFont, glyph.mCode) : found;
    }
    mIsDrawn |= IsButtonCode(glyph.mCode)
                    ? DrawInlineIcon(mBlock.mClip, x, y, mBlock.mSize, glyph.mColour, glyph.mCode)
                    : found.mGlyph && glyph.mCode != ' ' && mPen.DrawGlyphQuad(found, x, y, glyph.mColour);
}

f32 TextPainter::DrawLine(u32 first, const TextLine &line, f32 x, f32 y)
{
    const bool isVisible = y < mBlock.mLayout.mMax.y && y + mBlock.mLineHeight > mBlock.mLayout.mMin.y &&
                           !(mRequest.mFlags & kTextMeasureOnly);
    Justification justification;
    if (IsJustified(mRequest.mFlags, line))
    {
        justification = {std::max(mBlock.mWrapWidth - line.mWidth, 0.0f), line.mWords - 1};
    }
    for (u32 index = first; index < line.mNext; ++index)
    {
        const ShapedGlyph &glyph = mText[index];
        x += index > first ? glyph.mKerning : 0;
        if (IsTextColourCode(glyph.mCode))
        {
            BeginColouredPart(glyph.mCode);
        }
        else if (isVisible && x <= mBlock.mLayout.mMax.x)
        {
            if (static_cast<i32>(index) == mCaret)
            {
                DrawExtra('_', x, y);
            }
            DrawCharacter(index, first, line, x, y);
        }
        x += glyph.mWidth;
        if (glyph.mCode == ' ' && index > first && mText[index - 1].mCode != ' ')
        {
            x += justification.TakeGap();
        }
    }
    if (line.mHasHyphen)
    {
        if (isVisible)
        {
            DrawExtra('-', x, y);
        }
        x += mText.mHyphenWidth;
    }
    const bool isLast = line.mNext == mText.mCount && (first == line.mNext || mText[line.mNext - 1].mCode != '\n');
    if (isVisible && isLast && mCaret >= static_cast<i32>(mText.mCount))
    {
        DrawExtra('_', x, y);
    }
    return x;
}

TextExtent DrawText2D(const TextRequest &request)
{
    const Font *font = GetSelectedFont();
    if (!font || (!request.mText && request.mCaret < 0))
    {
        return {};
    }
    const TextUnits units(request.mFlags);
    const TextBlock block = MakeTextBlock(*font, request, units);
    if (IsEmptyRect(block.mLayout))
    {
        return {};
    }
    const ShapedText text = ShapeText(*font, request.mText ? request.mText : u"", block.mSize, request.mFlags);
    const Vector2 start = GetTextStart(request, block, units, text, *font);
    TextPainter painter(*font, request, block, text);
    TextExtent extent = {.mRightmost = start.x};
    f32 y = start.y;
    VisitLines(text,
               block.mWrapWidth,
               [&](u32 first, const TextLine &line)
               {
                   const f32 x = GetLineStart(request.mFlags, block, start.x, line);
                   extent.mLastLineEnd = painter.DrawLine(first, line, x, y);
                   extent.mRightmost = std::max(extent.mRightmost, extent.mLastLineEnd);
                   y += block.mLineStep;
               });
    extent.mIsDrawn = painter.mIsDrawn;
    extent.mLastLineEnd = units.FromPixelsX(extent.mLastLineEnd);
    extent.mRightmost = units.FromPixelsX(extent.mRightmost);
    extent.mBottom = units.FromPixelsY(request.mFlags & kTextBottom ? start.y : y);
    return extent;
}

f32 MeasureTextHeight(const char16_t *text, const Rect &rect, f32 lineSpacing, f32 size, u32 flags)
{
    const Font *font = GetSelectedFont();
    if (!font || !text)
    {
        return 0;
    }
    const TextUnits units(flags);
    const TextRequest request = {
        .mText = text, .mLayout = &rect, .mLineSpacing = lineSpacing, .mSize = size, .mFlags = flags};
    const TextBlock block = MakeTextBlock(*font, request, units);
    return IsEmptyRect(block.mLayout)
               ? 0
               : GetBlockHeight(ShapeText(*font, text, block.mSize, flags), block) / units.mScale.y;
}

f32 MeasureTextWidth(const char16_t *text, const Rect &rect, f32 size, u32 flags)
{
    const Font *font = GetSelectedFont();
    if (!font || !text)
    {
        return 0;
    }
    const TextUnits units(flags);
    const TextBlock block =
        MakeTextBlock(*font, {.mText = text, .mLayout = &rect, .mSize = size, .mFlags = flags}, units);
    if (IsEmptyRect(block.mLayout))
    {
        return 0;
    }
    f32 widest = 0;
    VisitLines(ShapeText(*font, text, block.mSize, flags),
               block.mWrapWidth,
               [&widest](u32, const TextLine &line) { widest = std::max(widest, line.mWidth); });
    return widest / units.mScale.x;
}

f32 MeasureLineWidth(const char16_t *text, f32 size, u32 count, u32 flags)
{
    const Font *font = GetSelectedFont();
    if (!font || !text)
    {
        return 0;
    }
    const ShapedText shaped = ShapeText(*font, text, size * font->mScale * GetTextSizePrefix(text), flags, count);
    f32 widest = 0;
    f32 width = 0;
    for (u32 i = 0; i < shaped.mCount; ++i)
    {
        const bool isNewLine = i == 0 || shaped[i - 1].mCode == '\n';
        width = isNewLine ? shaped[i].mWidth : width + shaped[i].mKerning + shaped[i].mWidth;
        widest = std::max(widest, width);
    }
    return widest;
}

f32 MeasureNarrowTextWidth(const char *text, f32 size, u32 count)
{
    char16_t wide[256];
    WidenText(wide, text ? text : "", 256);
    return MeasureLineWidth(wide, size, count);
}

f32 GetTextSizePrefix(const char16_t *text)
{
    if (!text || text[0] != kSizeMark)
    {
        return 1;
    }
    char16_t number[kMostSizeDigits + 1] = {};
    for (u32 i = 0; i < kMostSizeDigits && text[i + 1] != 0 && text[i + 1] != kSizeMark; ++i)
    {
        number[i] = text[i + 1];
    }
    f32 factor = 1;
    return ParseFloat(number, factor) && factor > 0 ? factor : 1;
}

TextLine FitTextLine(const char16_t *text, f32 width, f32 size)
{
    const Font *font = GetSelectedFont();
    return font && text ? FitShapedLine(ShapeText(*font, text, size * font->mScale, 0), 0, width)
                        : TextLine{.mEndsParagraph = true};
}

bool FitTextToWidth(char16_t *text, f32 width, f32 size, bool withEllipsis)
{
    static constexpr char16_t kEllipsis[] = u"...";
    u32 length = GetWideTextLength(text);
    const u32 shortest = withEllipsis ? 3 : 1;
    while (MeasureLineWidth(text, size) > width)
    {
        if (length <= shortest)
        {
            return false;
        }
        text[--length] = 0;
        if (withEllipsis)
        {
            std::copy(kEllipsis, kEllipsis + 3, text + length - 3);
        }
    }
    return true;
}

void DrawFormattedText(const TextRequest &request, const FormatArgument *arguments, u32 count)
{
    char16_t text[256];
    TextRequest formatted = request;
    if (request.mFlags & kTextFormat && request.mText)
    {
        FormatWideStringV(text, 256, request.mText, arguments, count);
        formatted.mText = text;
    }
    DrawText2D(formatted);
}

void DrawFormattedText(const TextRequest &request, const char *text, const FormatArgument *arguments, u32 count)
{
    char narrow[256];
    char16_t wide[256];
    if (text && request.mFlags & kTextFormat)
    {
        FormatStringV(narrow, 256, text, arguments, count);
        text = narrow;
    }
    WidenText(wide, text ? text : "", 256);
    TextRequest widened = request;
    widened.mText = wide;
    DrawText2D(widened);
}
}
