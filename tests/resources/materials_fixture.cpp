#include "core/text/name_hash.h"
#include "render/materials/material_file.h"
#include "render/materials/material_remaps.h"
#include "render/materials/material_shaders.h"
#include "render/materials/material_table.h"
#include "render/materials/materials.h"
#include "render/materials/texture_animation.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/stores/resource_chunks.h"
#include "tests/resources/reader_fixtures.h"

namespace Kovra
{
static void WriteSomeMaterials(ChunkFileWriter &file)
{
    constexpr TextureAnimationKey kKeys[] = {{{1, 0}, 0, 0, 0}, {{0, 1}, 0.5f, kAnimationHides, 0}};
    const TextureAnimationTrack tracks[] = {
        {2, TextureAnimationTrack::Loops, kKeys},
        {1, TextureAnimationTrack::ThereAndBack | TextureAnimationTrack::Interpolates, kKeys}};
    WriteTextureAnimationChunk(file, "flicker", tracks);
    MaterialRecord materials[2];
    materials[0].mHash = kDefaultMaterial;
    materials[1].mHash = 1;
    materials[1].mTextureAnimation = HashName("flicker");
    WritePlainMaterials(file, materials);
    const KeyedShader shaders[] = {{0, "Plain"}, {1, "General"}};
    WriteMaterialShaders(file, shaders);
    const MaterialRemap remaps[] = {{1, 2}, {3, 4}};
    WriteMaterialRemapChunk(file, 9, remaps);
}

static void UseAndClear()
{
    SelectMaterialRemapSet(9);
    AdvanceTextureAnimationClocks();
    UpdateMaterialFlags();
    FindMaterial(1);
    ShutdownMaterials();
}

ReaderFixture Fixture_Materials()
{
    return {[]
            {
                StartResourceChunks();
                InitMaterials();
            },
            WriteSomeMaterials,
            UseAndClear};
}
}
