#pragma once

// The fonts that files have brought. The GUI finds, measures and draws their glyphs.

#include "core/containers/dynamic_array.h"
#include "core/types.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

/// Stored like this. The height is the font's. Padded values are for distance fields, which reach beyond the glyph.
struct FontGlyph
{
    f32 mU = 0; // top left corner, as a fraction of the texture
    f32 mV = 0;
    f32 mWidth = 0; // pixels of the texture
    f32 mPaddedU = 0;
    f32 mPaddedWidth = 0;
    u16 mCode = 0;
    u16 mKerning = 0xFFFF; // place in the font's kerning values; may lie behind their end
};
static_assert(sizeof(FontGlyph) == 24);

/// Glyphs that share a texture, sorted by their codes.
struct FontPage
{
    i32 mTexture = -1;
    u16 mFirstCode = 0;
    u16 mLastCode = 0;
    u32 mWidth = 0; // of the texture, in pixels
    u32 mHeight = 0;
    DynamicArray<FontGlyph> mGlyphs;
};

class Font
{
public:
    Font() = default;
    ~Font();
    Font(const Font &) = delete;
    Font &operator=(const Font &) = delete;

    /// Empty for a font without kerning.
    Span<const u16> GetKerning() const;
    void SetKerning(DynamicArray<u16> values);

    char mName[101] = {}; // "\fonts\arial"
    f32 mLineHeight = 0;  // pixels at size 1
    f32 mBaseline = 0;
    f32 mScale = 1;
    bool mHasDistanceField = false;
    DynamicArray<FontPage> mPages;

private:
    struct KerningValues;
    KerningValues *mKerning = nullptr; // the newest; text may still be drawn with those before it
};

inline constexpr u32 kMostFonts = 6;

/// Null for a free slot. Any thread; fonts stay until ReleaseFonts.
const Font *GetFont(u32 slot);

/// Takes the font over and returns its slot. -1, and the font is deleted, when all are taken.
i32 AddFont(Font *font);
/// Does nothing for a free slot.
void SetFontKerning(i32 slot, DynamicArray<u16> values);

/// Start-up: enters the chunk readers.
void StartFonts();
/// Shut-down, when no text is drawn any more. The textures go with their load set.
void ReleaseFonts();

bool ReadFontChunk(const ChunkHeader &header, Stream &stream);
/// More of the font that was read before it.
bool ReadFontExtraChunk(const ChunkHeader &header, Stream &stream);

struct FontPageData
{
    const char *mTexture; // name
    u32 mWidth;           // in pixels
    u32 mHeight;
    Span<const FontGlyph> mGlyphs; // sorted by their codes
};

struct FontData
{
    const char *mName; // "arial" becomes "\fonts\arial"
    f32 mLineHeight;
    f32 mBaseline = 0;
    bool mHasDistanceField = false;
    Span<const FontPageData> mPages;
};
/// The textures stand in front of it in the file.
void WriteFontChunk(Stream &stream, const FontData &font);
void WriteFontExtraChunk(Stream &stream, Span<const u16> kerning);
}
