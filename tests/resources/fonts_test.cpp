/*
 * Writes font chunks to memory, reads them back and checks the fonts that land in the slots. Fonts
 * take slots in the order in which they are read, starting at 0, which the tests use to tell them
 * apart. Chunks of older versions are written by hand, field by field, as the current writer makes
 * only its own layout. The fixture starts the texture table before the fonts and stops it after
 * releasing them, since font pages refer to textures by index.
 */
#include "resources/fonts/fonts.h"

#include "core/streams/primitives.h"
#include "core/text/name_hash.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/textures/texture_names.h"
#include "resources/textures/textures.h"
#include "tests/resources/test_fonts.h"

#include <gtest/gtest.h>

namespace Kovra
{
namespace
{
class Fonts : public testing::Test
{
protected:
    void SetUp() override
    {
        ASSERT_TRUE(StartTextureTable());
        StartFonts();
    }

    void TearDown() override
    {
        ReleaseFonts();
        StopTextureTable();
    }

    static void Read(ChunkFileWriter &file)
    {
        MemoryStream stream(file.Finish());
        ReadChunks(stream, "fonts");
    }
};
}

TEST_F(Fonts, ComeBackAsTheyWereWritten)
{
    ChunkFileWriter file;
    WriteFonts(file);
    Read(file);
    const Font *font = GetFont(0);
    ASSERT_TRUE(font);
    EXPECT_STREQ(font->mName, "\\fonts\\Arial");
    EXPECT_EQ(font->mLineHeight, 24);
    EXPECT_EQ(font->mBaseline, 5);
    EXPECT_TRUE(font->mHasDistanceField);
    ASSERT_EQ(font->mPages.GetCount(), 2u);
    const FontPage &page = font->mPages[0];
    EXPECT_EQ(page.mTexture, GetTextureIndex(HashName("\\fonts\\page")));
    EXPECT_EQ(page.mFirstCode, '?');
    EXPECT_EQ(page.mLastCode, 'A');
    ASSERT_EQ(page.mGlyphs.GetCount(), 2u);
    EXPECT_EQ(page.mGlyphs[0].mU, 0.25f);
    EXPECT_EQ(page.mGlyphs[0].mPaddedWidth, 9);
    EXPECT_EQ(page.mGlyphs[1].mKerning, 0);
    ASSERT_EQ(font->GetKerning().mCount, 3u);
    EXPECT_EQ(font->GetKerning()[2], 0xFFFE);
}

/// Writes one page with one glyph, whose left edge is 0.25 on a texture of 512 pixels.
static void WriteOldFont(Stream &stream, u32 version)
{
    // Versions 3 and 4 differ in two places: 4 has a flag for the distance field after the page
    // count, and two more floats after the glyph's width. The order of the writes is the file
    // layout, so none may be moved.
    BeginChunk(stream, ChunkCode("FONT"), version, 0);
    // The whole array is written, so the name fills 100 bytes with zeros after it.
    char name[100] = "old";
    WriteStreamBytes(stream, sizeof(name), name);
    WriteStreamF32(stream, 20);
    WriteStreamU32(stream, 1);
    if (version == 4)
    {
        WriteStreamBool(stream, true);
    }
    WriteStreamBytes(stream, sizeof(name), name);
    WriteStreamU32(stream, 0);
    WriteStreamU32(stream, 0);
    WriteStreamU16(stream, 'A');
    WriteStreamU16(stream, 'A');
    WriteStreamU32(stream, 512);
    WriteStreamU32(stream, 256);
    WriteStreamU32(stream, 1);
    WriteStreamF32(stream, 0.25f);
    WriteStreamF32(stream, 0.5f);
    WriteStreamF32(stream, 11);
    if (version == 4)
    {
        WriteStreamF32(stream, 0);
        WriteStreamF32(stream, 0);
    }
    WriteStreamU16(stream, 'A');
    WriteStreamU16(stream, 3);
    EndChunk(stream);
}

TEST_F(Fonts, OldFilesAreRead)
{
    ChunkFileWriter file;
    // Version 2 is passed over without taking a slot or stopping the read, so version 3 lands in
    // slot 0 and version 4 in slot 1.
    for (u32 version = 2; version <= 4; ++version)
    {
        WriteOldFont(file, version);
    }
    Read(file);
    for (u32 slot = 0; slot < 2; ++slot)
    {
        const Font *font = GetFont(slot);
        ASSERT_TRUE(font);
        EXPECT_EQ(font->mBaseline, 0);
        EXPECT_EQ(font->mHasDistanceField, slot == 1);
        const FontGlyph &glyph = font->mPages[0].mGlyphs[0];
        // Old edges move back by half a pixel: on a width of 512 that is 0.5 / 512 = 1/1024, and
        // on a height of 256 it is 1/512.
        EXPECT_EQ(glyph.mU, 0.25f - 1 / 1024.0f);
        EXPECT_EQ(glyph.mV, 0.5f - 1 / 512.0f);
        EXPECT_EQ(glyph.mWidth, 11);
        EXPECT_EQ(glyph.mCode, 'A');
        EXPECT_EQ(glyph.mKerning, 3);
    }
    EXPECT_FALSE(GetFont(2)) << "version 2 isn't known";
}

TEST_F(Fonts, SeventhFontAndItsKerningAreDropped)
{
    ChunkFileWriter file;
    // Kerning belongs to the font read just before it. This chunk has none, and the one after the
    // loop follows a font that was dropped, so neither may end up with a font that was kept.
    WriteFontExtraChunk(file, kKerning); // of no font
    for (const char *name : {"0", "1", "2", "3", "4", "5", "6"})
    {
        WriteFontChunk(file, {.mName = name, .mLineHeight = 1, .mPages = kPages});
    }
    WriteFontExtraChunk(file, kKerning);
    Read(file);
    for (u32 slot = 0; slot < kMostFonts; ++slot)
    {
        ASSERT_TRUE(GetFont(slot));
        EXPECT_EQ(GetFont(slot)->mName[7], static_cast<char>('0' + slot));
        EXPECT_TRUE(GetFont(slot)->GetKerning().IsEmpty());
    }
    EXPECT_FALSE(GetFont(kMostFonts));
}
}
