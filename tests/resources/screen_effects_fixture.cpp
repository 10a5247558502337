#include "core/streams/primitives.h"
#include "render/screen/layers/effect_sets.h"
#include "render/screen/layers/volume_textures.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/resources/reader_fixtures.h"

namespace Kovra
{
static void WriteScreenEffects(ChunkFileWriter &file)
{
    ScreenEffectSet set;
    for (u32 type = 0; type < 20; ++type)
    {
        if (ScreenEffectLayer *layer = CreateScreenEffectLayer(type))
        {
            set.mLayers.GrowAndAppend(layer);
        }
    }
    WriteScreenEffectSetChunk(file, "Dusk", set);
    BeginChunk(file, ChunkCode("AFSO"), 0, 0);
    for (const u32 word : {1, 7, 2, 10, 11, 12, 13}) // one variant, 7, with two pairs of sets
    {
        WriteStreamU32(file, word);
    }
    EndChunk(file);
    const u32 texels[8] = {};
    const VolumeTextureData colours = {5, 2, texels};
    WriteVolumeTextureChunk(file, {&colours, 1});
}

ReaderFixture Fixture_ScreenEffects()
{
    return {[]
            {
                StartScreenEffectSets();
                StartVolumeTextures();
            },
            WriteScreenEffects,
            []
            {
                ClearScreenEffectSets();
                ClearVolumeTextures();
            }};
}
}
