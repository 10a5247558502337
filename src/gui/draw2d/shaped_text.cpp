#include "gui/draw2d/shaped_text.h"

#include "core/containers/dynamic_array.h"
#include "gui/draw2d/button_glyphs.h"
#include "gui/draw2d/line_breaking.h"
#include "resources/fonts/fonts.h"
#include "resources/text/languages.h"

namespace Kovra
{
/// Grows to the longest text and stays.
static DynamicArray<ShapedGlyph> sGlyphs;

/// Includes both marks.
static u32 GetSizePrefixLength(const char16_t *text)
{
    if (text[0] != kSizeMark)
    {
        return 0;
    }
    u32 length = 1;
    while (length <= kMostSizeDigits && text[length] != 0 && text[length] != kSizeMark)
    {
        ++length;
    }
    return text[length] == kSizeMark ? length + 1 : 1;
}

ShapedText ShapeText(const Font &font, const char16_t *text, f32 size, u32 flags, u32 count)
{
    sGlyphs.TruncateArray(0);
    const FontGlyph *previous = nullptr;
    const u32 firstShown = GetSizePrefixLength(text);
    for (u32 i = 0; i < count && text[i] != 0 && sGlyphs.GrowArray(); ++i)
    {
        char16_t code = text[i];
        if (flags & kTextCapitals && code >= 'a' && code <= 'z')
        {
            code = static_cast<char16_t>(code - 'a' + 'A');
        }
        ShapedGlyph glyph = {{}, 0, 0, code};
        if (IsButtonCode(code))
        {
            glyph.mWidth = GetButtonGlyphWidth(code, size);
        }
        else if (i >= firstShown && code != '\n' && !IsTextColourCode(code))
        {
            glyph.mFound = FindGlyph(font, code);
            glyph.mWidth = glyph.mFound.mGlyph ? glyph.mFound.mGlyph->mWidth * size : 0;
            glyph.mKerning = GetKerning(font, previous, code, size);
        }
        previous = glyph.mFound.mGlyph;
        sGlyphs.AppendToArray(glyph);
    }
    const u32 language = GetLanguageIndex();
    const FontGlyph *hyphen = LanguageUsesSpaces(language) ? FindGlyph(font, '-').mGlyph : nullptr;
    return {sGlyphs.GetData(), sGlyphs.GetCount(), language, hyphen ? hyphen->mWidth * size : 0};
}

TextLine FitShapedLine(const ShapedText &text, u32 first, f32 width)
{
    TextLine line = {.mNext = first, .mEndsParagraph = true};
    TextLine cut = line; // the longest part of a word that fits, for a line without a break
    f32 end = 0;         // of the character before
    f32 inkEnd = 0;      // without blanks
    u32 words = 0;
    for (u32 i = first; i < text.mCount; ++i)
    {
        const ShapedGlyph &glyph = text[i];
        const bool isSpace = glyph.mCode == ' ';
        end += glyph.mWidth + (i > first ? glyph.mKerning : 0);
        if (glyph.mCode == '\n')
        {
            return {i + 1, inkEnd, words, false, true};
        }
        if (isSpace)
        {
            // Blanks at a line's end may stand beyond it. Those at its beginning are no break.
            line = words > 0 ? TextLine{i + 1, inkEnd, words} : line;
            continue;
        }
        if (end > width)
        {
            // A word that is longer than the line is cut.
            const bool isCut = line.mNext == first;
            line = isCut ? cut : line;
            if (isCut && line.mNext == first)
            {
                line = {i > first ? i : first + 1, i > first ? inkEnd : end, 1}; // one character at least
            }
            while (line.mNext < text.mCount && text[line.mNext].mCode == ' ')
            {
                ++line.mNext;
            }
            return line;
        }
        words += i == first || text[i - 1].mCode == ' ';
        inkEnd = end;
        if (glyph.mCode == '-' ||
            (i + 1 < text.mCount && CanBreakAfter(text.mLanguage, glyph.mCode, text[i + 1].mCode)))
        {
            line = {i + 1, inkEnd, words};
        }
        else if (end + text.mHyphenWidth <= width)
        {
            cut = {i + 1, inkEnd + text.mHyphenWidth, words, text.mHyphenWidth > 0};
        }
    }
    return {text.mCount, inkEnd, words, false, true};
}
}
