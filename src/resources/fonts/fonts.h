#pragma once

// The fonts loaded from files. The GUI finds, measures and draws their glyphs.

#include "core/containers/dynamic_array.h"
#include "core/types.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

/// Stored in this format. The height is that of the font. Padded values are for distance fields, which extend beyond
/// the glyph.
struct FontGlyph
{
    f32 mU = 0; // top left corner, as a fraction of the texture
    f32 mV = 0;
    f32 mWidth = 0; // pixels of the texture
    f32 mPaddedU = 0;
    f32 mPaddedWidth = 0;
    u16 mCode = 0;
    u16 mKerning = 0xFFFF; // index of the font's kerning values; may be out of range
};
static_assert(sizeof(FontGlyph) == 24);

/// Glyphs that share a texture, sorted by code.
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

    /// Returns an empty span if the font has no kerning.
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
    KerningValues *mKerning = nullptr; // the latest values; text may still be drawn with earlier ones
};

inline constexpr u32 kMostFonts = 6;

/// Returns null if the slot is free. Any thread; fonts stay until ReleaseFonts.
const Font *GetFont(u32 slot);

/// Takes ownership of the font and returns its slot. If all slots are taken, deletes the font and returns -1.
i32 AddFont(Font *font);
/// Does nothing if the slot is free.
void SetFontKerning(i32 slot, DynamicArray<u16> values);

/// Start-up step. Registers the chunk readers.
void StartFonts();
/// Shut-down step, when no text is drawn any more. The textures are released with their load set.
void ReleaseFonts();

bool ReadFontChunk(const ChunkHeader &header, Stream &stream);
/// Reads additional data for the font before it.
bool ReadFontExtraChunk(const ChunkHeader &header, Stream &stream);

struct FontPageData
{
    const char *mTexture; // name
    u32 mWidth;           // in pixels
    u32 mHeight;
    Span<const FontGlyph> mGlyphs; // sorted by code
};

struct FontData
{
    const char *mName; // "arial" becomes "\fonts\arial"
    f32 mLineHeight;
    f32 mBaseline = 0;
    bool mHasDistanceField = false;
    Span<const FontPageData> mPages;
};
/// The textures must precede the font in the file.
void WriteFontChunk(Stream &stream, const FontData &font);
void WriteFontExtraChunk(Stream &stream, Span<const u16> kerning);
}
