#include "gui/draw2d/debug_text.h"

#include "gui/draw2d/glyph_batch.h"
#include "resources/fonts/fonts.h"

namespace Kovra
{
static constexpr f32 kColumnWidth = 10;
static constexpr f32 kRowHeight = 14;
static constexpr f32 kLineHeight = 20; // of the letters, whose font has room above and below them

static bool sIsShown = false;

void SetDebugTextShown(bool isShown)
{
    sIsShown = isShown;
}

void DrawDebugTextV(i32 column, i32 row, u32 colour, u32 flags, const char *format, const FormatArgument *arguments,
                    u32 count)
{
    ResetFont();
    const Font *font = GetSelectedFont();
    if (!sIsShown || !font)
    {
        return;
    }
    char text[256];
    const i32 length = static_cast<i32>(FormatStringV(text, sizeof(text), format, arguments, count));
    const PictureSize picture = GetPictureSize();
    const f32 size = kLineHeight / font->mLineHeight;
    GlyphPen pen(*font, size, {{0, 0}, {picture.mWidth, picture.mHeight}}, TextShadow::Dark);
    f32 x = static_cast<f32>(column) * kColumnWidth;
    x -= static_cast<f32>(length) * kColumnWidth * (flags & kDebugTextRight ? 1 : flags & kDebugTextCentre ? 0.5f : 0);
    const f32 y = static_cast<f32>(row) * kRowHeight - (kLineHeight - kRowHeight) / 2;
    for (const char *c = text; *c; ++c, x += kColumnWidth)
    {
        const FoundGlyph glyph = FindGlyph(*font, static_cast<u8>(*c));
        if (glyph.mGlyph && *c != ' ')
        {
            pen.DrawGlyphQuad(glyph, x + (kColumnWidth - glyph.mGlyph->mWidth * size) / 2, y, colour);
        }
    }
}
}
