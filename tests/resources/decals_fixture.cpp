/*
 * Supplies the reader tests with one valid decal chunk, in which each group names its type by
 * text, between functions that start and clear the decal types.
 */
#include "render/decals/decal_types.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/resources/reader_fixtures.h"

namespace Kovra
{
ReaderFixture Fixture_Decals()
{
    return {StartDecalTypes,
            [](ChunkFileWriter &file)
            {
                const DecalTypeDesc types[] = {{"Holes", {.mMaterial = 1}}, {"Burns", {.mMaterial = 2}}};
                const DecalPicture pictures[] = {{}, {.mLeft = 1, .mRight = 0.5f}};
                // The inner braces pass a span of length 1, so Ground gets only the first picture.
                const DecalGroupDesc groups[] = {{"Stone", "Holes", pictures}, {"Ground", "Burns", {pictures, 1}}};
                WriteDecalChunk(file, types, groups);
            },
            ClearDecalTypes};
}
}
