/*
 * Reads and writes fonts and their kerning as chunks. ReadFontChunk accepts versions 3 to 5,
 * builds a Font with its pages and glyphs, and gives it to AddFont; WriteFontChunk writes version
 * 5. A kerning chunk doesn't name its font: it goes to the slot remembered in sLastSlot, so it
 * must be read on the same thread, after its font and before the next one. Reading moves glyph
 * corners by half a texel, and writing moves them back.
 */
#include "core/streams/stored_arrays.h"
#include "core/text/format.h"
#include "resources/chunks/chunk_file.h"
#include "resources/fonts/fonts.h"
#include "resources/textures/texture_names.h"

#include <cstring>

namespace Kovra
{
static constexpr u32 kNameSize = 100;
// The 24 bytes are 8 skipped ones, two 16-bit codes, and the width, height and glyph count with 4
// bytes each.
static constexpr u32 kPageSize = kNameSize + 6 * 4; // without its glyphs
// Three floats and two 16-bit numbers, as version 3 stores them. The padded values are missing
// there and stay 0.
static constexpr u32 kOldGlyphSize = 16;

/// Slot of the last font that this thread has read; -1 if it was rejected. Kerning follows its font in the file.
static thread_local i32 sLastSlot = -1;

static void ReadName(Stream &stream, char (&name)[kNameSize + 1])
{
    ReadStreamBytes(stream, kNameSize, name);
    // A name may fill all 100 bytes of its field without a terminator, hence the extra byte.
    name[kNameSize] = '\0';
}

static void ReadGlyphs(Stream &stream, bool isOld, FontPage &page)
{
    const u32 count = ReadStreamCount(stream, isOld ? kOldGlyphSize : sizeof(FontGlyph));
    if (!page.mGlyphs.ReserveArray(count))
    {
        stream.Fail("no memory for glyphs");
        return;
    }
    // Files give the middle of the corner texel, memory its edge. In a texture 256 pixels wide, a
    // stored 0.001953125 (0.5 / 256) becomes 0. A width or height of 0 gives no shift instead of a
    // division by zero.
    const f32 halfTexelU = page.mWidth != 0 ? 0.5f / static_cast<f32>(page.mWidth) : 0;
    const f32 halfTexelV = page.mHeight != 0 ? 0.5f / static_cast<f32>(page.mHeight) : 0;
    for (u32 i = 0; i < count; ++i)
    {
        FontGlyph glyph;
        if (isOld)
        {
            glyph.mU = ReadStreamF32(stream);
            glyph.mV = ReadStreamF32(stream);
            glyph.mWidth = ReadStreamF32(stream);
            glyph.mCode = ReadStreamU16(stream);
            glyph.mKerning = ReadStreamU16(stream);
        }
        else
        {
            ReadStreamBytes(stream, sizeof(glyph), &glyph);
        }
        glyph.mU -= halfTexelU;
        glyph.mV -= halfTexelV;
        page.mGlyphs.AppendToArray(glyph);
    }
}

static void ReadPage(Stream &stream, bool isOld, FontPage &page)
{
    char texture[kNameSize + 1];
    ReadName(stream, texture);
    SkipStreamBytes(stream, 8);
    page.mFirstCode = ReadStreamU16(stream);
    page.mLastCode = ReadStreamU16(stream);
    page.mWidth = ReadStreamU32(stream);
    page.mHeight = ReadStreamU32(stream);
    ReadGlyphs(stream, isOld, page);
    // After a failure the name may be incomplete, so no texture is acquired and mTexture stays -1.
    if (!stream.HasFailed())
    {
        page.mTexture = AcquireTextureIndex(texture);
    }
}

bool ReadFontChunk(const ChunkHeader &header, Stream &stream)
{
    const u32 version = header.mVersion;
    // Reset before anything can fail, or kerning after a rejected font would go to the font before
    // it.
    sLastSlot = -1;
    if (version < 3 || version > 5)
    {
        return false;
    }
    Font *font = new Font;
    char name[kNameSize + 1];
    ReadName(stream, name);
    // Cuts at the first dot, so "arial.x" ends up as "\fonts\arial". Without a dot, this writes
    // the terminator over itself.
    name[std::strcspn(name, ".")] = '\0';
    FormatString(font->mName, sizeof(font->mName), "\\fonts\\%s", name);
    font->mLineHeight = ReadStreamF32(stream);
    const u32 pageCount = ReadStreamU32(stream);
    // Version 4 added this flag and version 5 the baseline. For older versions nothing may be read
    // here, or all that follows would be read from the wrong position.
    font->mHasDistanceField = version >= 4 && ReadStreamBool(stream);
    font->mBaseline = version >= 5 ? ReadStreamF32(stream) : 0;
    if (!font->mPages.ReserveArray(CheckStreamCount(stream, pageCount, kPageSize)))
    {
        stream.Fail("no memory for a font");
    }
    for (u32 i = 0; i < pageCount && !stream.HasFailed(); ++i)
    {
        FontPage page;
        ReadPage(stream, version == 3, page);
        font->mPages.AppendToArray(std::move(page));
    }
    if (stream.HasFailed())
    {
        // The font isn't in a slot yet, so it still belongs to this function.
        delete font;
        return false;
    }
    // The font must not be used after this call: AddFont deletes it if all slots are taken. The
    // slot is then -1, and kerning that follows is dropped.
    sLastSlot = AddFont(font);
    return true;
}

// The values are collected first and handed over only when all were read, so a broken chunk leaves
// the font's kerning as it was.
bool ReadFontExtraChunk(const ChunkHeader &, Stream &stream)
{
    const u32 count = ReadStreamCount(stream, 2);
    DynamicArray<u16> values;
    if (!values.ReserveArray(count))
    {
        return false;
    }
    ReadStreamNumbers<u16>(stream, count, [&](u16 value) { values.AppendToArray(value); });
    if (stream.HasFailed())
    {
        return false;
    }
    SetFontKerning(sLastSlot, std::move(values));
    return true;
}

static void WriteName(Stream &stream, const char *text)
{
    // Zeroed, so that the bytes after a short name are the same in each file.
    char name[kNameSize] = {};
    FormatString(name, sizeof(name), "%s", text);
    WriteStreamBytes(stream, sizeof(name), name);
}

static void WritePage(Stream &stream, const FontPageData &page)
{
    WriteName(stream, page.mTexture);
    WriteStreamU32(stream, 0);
    WriteStreamU32(stream, 0);
    // Relies on the glyphs being sorted by code: the first and last give the range. An empty page
    // gets 0 for both.
    WriteStreamU16(stream, page.mGlyphs.IsEmpty() ? 0 : page.mGlyphs[0].mCode);
    WriteStreamU16(stream, page.mGlyphs.IsEmpty() ? 0 : page.mGlyphs[page.mGlyphs.mCount - 1].mCode);
    WriteStreamU32(stream, page.mWidth);
    WriteStreamU32(stream, page.mHeight);
    WriteStreamU32(stream, page.mGlyphs.mCount);
    // Iterates over copies, because the shift must not change the caller's glyphs.
    for (FontGlyph glyph : page.mGlyphs)
    {
        // Files name the middle of the first texel.
        glyph.mU += 0.5f / static_cast<f32>(page.mWidth);
        glyph.mV += 0.5f / static_cast<f32>(page.mHeight);
        WriteStreamBytes(stream, sizeof(glyph), &glyph);
    }
}

void WriteFontChunk(Stream &stream, const FontData &font)
{
    BeginChunk(stream, ChunkCode("FONT"), 5, 0);
    WriteName(stream, font.mName);
    WriteStreamF32(stream, font.mLineHeight);
    WriteStreamU32(stream, font.mPages.mCount);
    WriteStreamBool(stream, font.mHasDistanceField);
    WriteStreamF32(stream, font.mBaseline);
    for (const FontPageData &page : font.mPages)
    {
        WritePage(stream, page);
    }
    EndChunk(stream);
}

// Must be written after the chunk of its font, with no other font between them.
void WriteFontExtraChunk(Stream &stream, Span<const u16> kerning)
{
    BeginChunk(stream, ChunkCode("FNTK"), 0, 0);
    WriteStreamU32(stream, kerning.mCount);
    for (const u16 value : kerning)
    {
        WriteStreamU16(stream, value);
    }
    EndChunk(stream);
}
}
