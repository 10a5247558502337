#pragma once

#include "data/level/level_kit.h"
#include "platform/files/files.h"
#include "resources/chunks/chunk_file_writer.h"

#include <gtest/gtest.h>

namespace Kovra
{
/// Writes a level that is a single room, 14 metres wide, with what `fill` adds. Players start at its south side.
template <class Fill>
void WriteTestRoom(const char *path, Fill &&fill)
{
    static constexpr Piece kRoom[] = {
        {Shape::Block, Stuff::Masonry, {-8, 8, -8, 8, -1, 4}},
        {Shape::Hollow, Stuff::None, {-7, 7, -7, 7, 0, 3}},
        {Shape::Block, Stuff::Flagstones, {-7, 7, -7, 7, -0.3f, 0}},
    };
    ChunkFileWriter file;
    WriteLevel(
        file,
        {.mPieces = kRoom, .mStart = At(0, -4, 0), .mAhead = At(0, 4, 0), .mGround = {{-8, 8}, {-4, 1}, {-8, 8}}});
    fill(file);
    EXPECT_STREQ(file.GetFailure(), nullptr);
    const Span<const u8> data = file.Finish();
    EXPECT_TRUE(WriteWholeFile(path, data.mData, data.mCount));
}
}
