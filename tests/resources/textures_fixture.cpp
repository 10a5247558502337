/*
 * Supplies a reader fixture that starts the texture table and writes two textures, followed by a
 * list, flags, tiles and streaming data, most of which refer to the same two names. The last step
 * releases what was loaded.
 */
#include "resources/chunks/chunk_file_writer.h"
#include "resources/loading/load_context.h"
#include "resources/textures/dds.h"
#include "resources/textures/streaming.h"
#include "resources/textures/texture_files.h"
#include "resources/textures/texture_loading.h"
#include "resources/textures/texture_names.h"
#include "resources/textures/textures.h"
#include "resources/textures/tiles.h"
#include "tests/resources/reader_fixtures.h"

namespace Kovra
{
static void WriteEverything(ChunkFileWriter &file)
{
    // Enough for both textures: with four bytes a texel, the first takes 4 * 4 * 4 = 64 bytes and
    // the cube 6 * (4 + 1) * 4 = 120 with its two mip levels.
    static constexpr u8 kPixels[6 * 4 * 4 * 4] = {};
    const char *names[] = {"\\GUI\\atlas.dds", "\\GUI\\sky.dds"};
    WriteTextureResource(file, names[0], {.mWidth = 4, .mHeight = 4, .mPixels = kPixels});
    WriteTextureResource(
        file, names[1], {.mWidth = 2, .mHeight = 2, .mMips = 2, .mLayers = 6, .mIsCube = true, .mPixels = kPixels});
    WriteTextureListChunk(file, names);
    const u32 flags[] = {1, 0x80};
    WriteTextureFlagsChunk(file, flags);
    const TextureTileData tiles[] = {{"cross", 0, 0, 2, 2}, {"tick", 2, 2, 4, 4}};
    WriteTextureTileChunk(file, names[0], 4, 4, tiles);
    const char *streamingFiles[] = {"a.ts", "b.ts"};
    const StreamedTextureData streamed[] = {{names[0], 0, 0, 128}, {names[1], 1, 64, 128, kTextureIsSrgb}};
    WriteTextureStreamChunk(file, streamingFiles, streamed);
}

ReaderFixture Fixture_Textures()
{
    return {[]
            {
                // Keeps a load context of an earlier fixture away from these textures.
                SetLoadContext({});
                EXPECT_TRUE(StartTextureTable());
            },
            WriteEverything,
            []
            {
                // The range covers every group number.
                ReleaseTilesInGroupRange(0, ~0u);
                ReleaseLevelTextures();
            }};
}
}
