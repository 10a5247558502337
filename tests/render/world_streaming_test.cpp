/*
 * Checks that prefetching picks textures by how large their walls appear. The level holds small
 * versions of two textures, and a separate data file holds the larger ones that can be streamed
 * in. One wall is near and one far; zooming in has to bring the far one's texture too.
 */
#include "resources/files/compressed.h"
#include "resources/textures/streaming.h"
#include "resources/textures/texture_names.h"
#include "tests/render/world_fixture.h"
#include "tests/support/test_folder.h"

namespace Kovra
{
using WorldStreaming = WorldTest;

TEST_F(WorldStreaming, WallsNearTheCameraGetTheirFullTextures)
{
    const TestFolder folder;
    const char *names[] = {"\\near.dds", "\\far.dds"};
    const char *path = "Level.ts";
    const std::vector<u8> pixels(128 * 128 * 4);
    ChunkFileWriter large;
    WriteDds(large, {.mWidth = 128, .mHeight = 128, .mPixels = pixels});
    // Leaves out the first 8 bytes. The streamed entries below start at offset 8 for the same
    // reason.
    const u32 size = large.GetPosition() - 8;
    ASSERT_TRUE(WriteDataFile(path, large.Finish(), DataFileMode::Plain));

    ChunkFileWriter level;
    WorldMesh mesh;
    const MaterialRecord materials[] = {MakeMaterial("near", names[0]), MakeMaterial("far", names[1])};
    for (u32 i = 0; i < 2; ++i)
    {
        // The level's own version has 64 x 64 texels, against 128 x 128 in the data file.
        WriteTexture(level, names[i], true, [](f32, f32) { return Vector4{1, 1, 1, 1}; });
        // The walls stand at z = 5 and z = 105.
        mesh.AddQuad({0, 0, 5 + 100.0f * i}, {0, 1, 0}, {1, 0, 0}, {.mMaterial = materials[i].mHash});
    }
    const StreamedTextureData streamed[] = {{names[0], 0, 8, size}, {names[1], 0, 8, size}};
    WriteTextureStreamChunk(level, {&path, 1}, streamed);
    WritePlainMaterials(level, materials);
    ASSERT_TRUE(WriteWorldMesh(level, mesh, materials, {.mRays = 0}));
    Load(level);

    PrefetchLevelTextures({});
    EXPECT_TRUE(IsStreamedTextureResident(AcquireTextureIndex(names[0])));
    EXPECT_FALSE(IsStreamedTextureResident(AcquireTextureIndex(names[1])));
    // A zoom of 8 makes the far wall look as if it stood about 13 m away.
    PrefetchLevelTextures({.mZoom = 8});
    EXPECT_TRUE(IsStreamedTextureResident(AcquireTextureIndex(names[1]))) << "through a scope";
}
}
