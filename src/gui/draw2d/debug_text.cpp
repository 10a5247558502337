#include "gui/draw2d/debug_text.h"

#include "gui/draw2d/glyph_batch.h"
#include "gui/draw2d/text_layout.h"
#include "resources/fonts/fonts.h"

#include <cmath>
#include <cstring>

namespace Kovra
{
static constexpr f32 kColumnWidth = 10;
static constexpr f32 kRowHeight = 14;
static constexpr f32 kLineHeight = 20; // of the letters, whose font has room above and below them

static bool sIsShown = false;
static i32 sFont = -1;

void SetDebugTextShown(bool isShown)
{
    sIsShown = isShown;
}

void SetDebugFont(i32 font)
{
    sFont = font;
}

/// Returns false, and selects no font, if the text has to be aligned in columns.
static bool SelectDebugFont(u32 flags)
{
    const bool isUsed = flags & kDebugTextInFont && GetFont(static_cast<u32>(sFont));
    if (isUsed)
    {
        SelectFont(sFont);
    }
    return isUsed;
}

f32 MeasureDebugTextWidth(const char *text, u32 flags)
{
    return SelectDebugFont(flags) ? MeasureNarrowTextWidth(text, 1) / kColumnWidth
                                  : static_cast<f32>(std::strlen(text));
}

static void DrawInColumns(const char *text, f32 x, f32 y, u32 colour)
{
    ResetFont();
    const Font *font = GetSelectedFont();
    if (!font)
    {
        return;
    }
    const PictureSize picture = GetPictureSize();
    const f32 size = kLineHeight / font->mLineHeight;
    GlyphPen pen(*font, size, {{0, 0}, {picture.mWidth, picture.mHeight}}, TextShadow::Dark);
    y -= (kLineHeight - kRowHeight) / 2;
    for (const char *c = text; *c; ++c, x += kColumnWidth)
    {
        const FoundGlyph glyph = FindGlyph(*font, static_cast<u8>(*c));
        if (glyph.mGlyph && *c != ' ')
        {
            pen.DrawGlyphQuad(glyph, x + (kColumnWidth - glyph.mGlyph->mWidth * size) / 2, y, colour);
        }
    }
}

void DrawDebugTextV(i32 column, i32 row, u32 colour, u32 flags, const char *format, const FormatArgument *arguments,
                    u32 count)
{
    if (!sIsShown)
    {
        return;
    }
    char text[256];
    FormatStringV(text, sizeof(text), format, arguments, count);
    const f32 partBefore = flags & kDebugTextRight ? 1 : flags & kDebugTextCentre ? 0.5f : 0;
    const f32 x = (static_cast<f32>(column) - MeasureDebugTextWidth(text, flags) * partBefore) * kColumnWidth;
    const f32 y = static_cast<f32>(row) * kRowHeight;
    if (SelectDebugFont(flags))
    {
        DrawNarrowTextAt(std::round(x), y, colour, 0, text);
    }
    else
    {
        DrawInColumns(text, x, y, colour);
    }
}
}
