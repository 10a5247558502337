// "Fonts\fonts.asr": the typeface as a texture of distances, with the places of its letters.

#include "core/threads/parallel_for.h"
#include "data/data_set.h"
#include "data/fonts/typeface.h"
#include "data/name_for_hash.h"
#include "gui/draw2d/fonts.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/fonts/fonts.h"
#include "resources/textures/dds.h"
#include "resources/textures/texture_files.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace Kovra
{
// At size 1 a line is 40 pixels high and capitals are 21. The texture has three texels for each of these pixels, so
// that titles are sharp, too. All places in font files count in pixels of size 1.
static constexpr f32 kLineHeight = 40;
static constexpr f32 kBaseLine = 30; // from the top of the line
static constexpr f32 kLetterSize = 30;
static constexpr f32 kUnit = 1000 / kLetterSize; // thousandths of a letter's size in a pixel
static constexpr u32 kTexelsPerPixel = 3;

// Distances reach six pixels to both sides of an edge, and four of them stand around each letter: that is room for a
// glow, and the softness of edges in text styles counts on it.
static constexpr f32 kReach = 6;
static constexpr f32 kPadding = 4;

static constexpr u32 kTextureWidth = 512 * kTexelsPerPixel;
static constexpr u32 kRowHeight = static_cast<u32>(kLineHeight) * kTexelsPerPixel;

static constexpr char kTexture[] = "\\fonts\\typeface.dds";
/// The program looks for its font under this hash.

namespace
{
/// Letters side by side in rows.
struct FontTexture
{
    std::vector<u8> mTexels;
    std::vector<FontGlyph> mGlyphs; // mV is a row until the height is known

    u32 GetRows() const { return static_cast<u32>(mTexels.size() / (kTextureWidth * kRowHeight)); }
};
}

static f32 GetPaddedWidth(const Letter &letter)
{
    return letter.mAdvance / kUnit + 2 * kPadding;
}

static DistanceField MakeField(const Letter &letter)
{
    return MakeDistanceField(letter.mDrawing,
                             static_cast<u32>(std::ceil(GetPaddedWidth(letter) * kTexelsPerPixel)),
                             kRowHeight,
                             -kPadding * kUnit,
                             kBaseLine * kUnit,
                             kUnit / kTexelsPerPixel,
                             kReach * kUnit);
}

static void AddLetter(FontTexture &texture, const Letter &letter, const DistanceField &field, u32 &left)
{
    const u32 width = field.mWidth;
    if (texture.mTexels.empty() || left + width > kTextureWidth)
    {
        texture.mTexels.resize(texture.mTexels.size() + kTextureWidth * kRowHeight);
        left = 0;
    }
    u8 *row = texture.mTexels.data() + (texture.GetRows() - 1) * kTextureWidth * kRowHeight + left;
    for (u32 y = 0; y < kRowHeight; ++y, row += kTextureWidth)
    {
        std::memcpy(row, &field.mTexels[y * width], width);
    }
    const f32 start = static_cast<f32>(left) / kTextureWidth;
    texture.mGlyphs.push_back({.mU = start + (kPadding - 1) * kTexelsPerPixel / kTextureWidth,
                               .mV = static_cast<f32>(texture.GetRows() - 1),
                               .mWidth = letter.mAdvance / kUnit,
                               .mPaddedU = start,
                               .mPaddedWidth = GetPaddedWidth(letter),
                               .mCode = letter.mCode});
    left += width;
}

/// Behind each other, for each letter that has any: the number of pairs, then right letters and offsets.
static std::vector<u16> MakeKerning(const std::vector<Letter> &letters, std::vector<FontGlyph> &glyphs)
{
    std::vector<u16> kerning;
    size_t count = 0; // place of the current letter's number
    char16_t left = 0;
    for (const KerningPair &pair : GetKerningPairs(letters))
    {
        if (pair.mLeft != left)
        {
            left = pair.mLeft;
            count = kerning.size();
            kerning.push_back(0);
            std::find_if(glyphs.begin(), glyphs.end(), [left](const FontGlyph &glyph) { return glyph.mCode == left; })
                ->mKerning = static_cast<u16>(count);
        }
        ++kerning[count];
        kerning.push_back(pair.mRight);
        kerning.push_back(static_cast<u16>(std::lround(pair.mOffset * kLetterSize / 1000)));
    }
    return kerning;
}

/// Adds letters that need no texels of their own, and keeps the glyphs sorted.
static void AddSharedLetters(std::vector<FontGlyph> &glyphs)
{
    const auto isBefore = [](const FontGlyph &glyph, char16_t code) { return glyph.mCode < code; };
    for (const SharedLetters &letters : GetSharedLetters())
    {
        for (size_t i = 0; i < letters.mCodes.size(); ++i)
        {
            FontGlyph glyph = *std::lower_bound(glyphs.begin(), glyphs.end(), letters.mShapes[i], isBefore);
            glyph.mCode = letters.mCodes[i];
            glyphs.insert(std::lower_bound(glyphs.begin(), glyphs.end(), glyph.mCode, isBefore), glyph);
        }
    }
}

void AddFonts(DataSet &data)
{
    const std::vector<Letter> letters = DrawTypeface();
    std::vector<DistanceField> fields(letters.size());
    ParallelFor(static_cast<u32>(letters.size()), 1, [&](u32 i) { fields[i] = MakeField(letters[i]); });
    FontTexture texture;
    u32 left = 0;
    for (size_t i = 0; i < letters.size(); ++i)
    {
        AddLetter(texture, letters[i], fields[i], left);
    }
    for (FontGlyph &glyph : texture.mGlyphs)
    {
        glyph.mV /= static_cast<f32>(texture.GetRows());
    }
    const std::vector<u16> kerning = MakeKerning(letters, texture.mGlyphs);
    AddSharedLetters(texture.mGlyphs);

    ChunkFileWriter &file = data.File("Fonts\\fonts.asr");
    WriteTextureResource(file,
                         kTexture,
                         {.mWidth = kTextureWidth,
                          .mHeight = texture.GetRows() * kRowHeight,
                          .mFormat = PixelFormat::R8Unorm,
                          .mPixels = texture.mTexels});

    // Pages without gaps are searched fastest: those of plain English text come first.
    const auto firstOther = std::find_if(
        texture.mGlyphs.begin(), texture.mGlyphs.end(), [](const FontGlyph &glyph) { return glyph.mCode > u'~'; });
    const u32 plain = static_cast<u32>(firstOther - texture.mGlyphs.begin());
    const auto page = [&texture](u32 first, u32 end) -> FontPageData
    {
        return {kTexture,
                kTextureWidth / kTexelsPerPixel,
                texture.GetRows() * kRowHeight / kTexelsPerPixel,
                {texture.mGlyphs.data() + first, end - first}};
    };
    const FontPageData pages[] = {page(0, plain), page(plain, static_cast<u32>(texture.mGlyphs.size()))};
    const HashedName name = NameForHash("\\fonts\\", kTypeface);
    WriteFontChunk(file,
                   {.mName = name.mText + std::strlen("\\fonts\\"),
                    .mLineHeight = kLineHeight,
                    .mBaseline = kLineHeight / 2 - (kBaseLine - kCapitalHeight * kLetterSize / 2000),
                    .mHasDistanceField = true,
                    .mPages = pages});
    WriteFontExtraChunk(file, kerning);
}
}
