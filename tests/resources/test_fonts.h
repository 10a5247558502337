/*
 * Holds a small font for tests and writes it as two chunks, first the font with its pages and then
 * the extra kerning data.
 */
#pragma once

// A font for tests.

#include "resources/chunks/chunk_file_writer.h"
#include "resources/fonts/fonts.h"

namespace Kovra
{
inline constexpr FontGlyph kGlyphs[] = {
    {.mU = 0.25f, .mV = 0.5f, .mWidth = 7, .mPaddedU = 0.2f, .mPaddedWidth = 9, .mCode = '?'},
    {.mU = 0.75f, .mV = 0, .mWidth = 8, .mCode = 'A', .mKerning = 0},
};
// The second page has no glyphs, so a reader has to cope with an empty page.
inline constexpr FontPageData kPages[] = {{"\\fonts\\page.dds", 512, 64, kGlyphs}, {"\\fonts\\empty.dds", 4, 4, {}}};
inline constexpr u16 kKerning[] = {1, 'V', 0xFFFE};

inline void WriteFonts(ChunkFileWriter &file)
{
    WriteFontChunk(
        file, {.mName = "Arial.fnt", .mLineHeight = 24, .mBaseline = 5, .mHasDistanceField = true, .mPages = kPages});
    WriteFontExtraChunk(file, kKerning);
}
}
