#include "gui/draw2d/fonts.h"

#include "core/text/name_hash.h"
#include "core/text/plain_letters.h"
#include "resources/fonts/fonts.h"

#include <algorithm>

namespace Kovra
{
static i32 sCurrent = -1;
static i32 sDefault = -1; // the typeface once it was found, unless another font was set

i32 FindFontByHash(NameHash name)
{
    for (u32 slot = 0; slot < kMostFonts; ++slot)
    {
        const Font *font = GetFont(slot);
        if (font && HashName(font->mName) == name)
        {
            return static_cast<i32>(slot);
        }
    }
    return -1;
}

i32 FindFontByName(const char *name)
{
    return FindFontByHash(HashName(name));
}

static i32 GetDefaultFont()
{
    if (!GetFont(static_cast<u32>(sDefault)))
    {
        sDefault = FindFontByHash(kTypeface);
    }
    return sDefault;
}

void SetDefaultFont(i32 font)
{
    if (font == -1 || GetFont(static_cast<u32>(font)))
    {
        sDefault = font;
    }
}

i32 SelectFont(i32 font)
{
    sCurrent = GetFont(static_cast<u32>(font)) ? font : GetDefaultFont();
    return sCurrent;
}

i32 GetCurrentFont()
{
    return sCurrent;
}

const Font *GetSelectedFont()
{
    const Font *font = GetFont(static_cast<u32>(sCurrent));
    return font ? font : GetFont(static_cast<u32>(GetDefaultFont()));
}

f32 GetLineHeight()
{
    const Font *font = GetSelectedFont();
    return font ? font->mLineHeight * font->mScale : 0;
}

f32 GetKerning(const Font &font, const FontGlyph *left, char16_t right, f32 size)
{
    // From the glyph's place on: a count, then pairs of a character and an offset.
    const Span<const u16> kerning = font.GetKerning();
    if (!left || left->mKerning >= kerning.mCount)
    {
        return 0;
    }
    const u32 pairs = std::min<u32>(kerning[left->mKerning], (kerning.mCount - left->mKerning - 1) / 2);
    const u16 *pair = kerning.mData + left->mKerning + 1;
    for (u32 i = 0; i < pairs; ++i, pair += 2)
    {
        if (pair[0] == right)
        {
            return static_cast<f32>(static_cast<i16>(pair[1])) * size;
        }
    }
    return 0;
}

f32 GetKerning(char16_t left, char16_t right, f32 size)
{
    const Font *font = GetSelectedFont();
    return font ? GetKerning(*font, FindGlyph(*font, left).mGlyph, right, size) : 0;
}

static const FontGlyph *FindGlyphOnPage(const FontPage &page, char16_t code)
{
    const u32 count = page.mGlyphs.GetCount();
    if (code < page.mFirstCode || code > page.mLastCode || count == 0)
    {
        return nullptr;
    }
    const u32 place = static_cast<u32>(code - page.mFirstCode);
    if (place < count && page.mGlyphs[place].mCode == code) // without gaps up to here
    {
        return &page.mGlyphs[place];
    }
    const FontGlyph *glyph = std::lower_bound(
        page.mGlyphs.begin(), page.mGlyphs.end(), code, [](const FontGlyph &a, char16_t c) { return a.mCode < c; });
    return glyph != page.mGlyphs.end() && glyph->mCode == code ? glyph : nullptr;
}

FoundGlyph FindGlyph(const Font &font, char16_t code)
{
    for (const FontPage &page : font.mPages)
    {
        if (const FontGlyph *glyph = FindGlyphOnPage(page, code))
        {
            return {glyph, &page};
        }
    }
    const char16_t plain = GetPlainLetter(code);
    return code == '\r' || code == '?' ? FoundGlyph() : FindGlyph(font, plain != 0 ? plain : u'?');
}
}
