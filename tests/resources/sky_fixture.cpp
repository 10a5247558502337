#include "render/sky/sky_presets.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/resources/reader_fixtures.h"

namespace Kovra
{
static void StartReaders()
{
    StartSky();
    StartFog();
}

static void WriteSkyAndFog(ChunkFileWriter &file)
{
    const SkySettings sky = MakeSky({});
    WriteOlderSkyChunk(file, sky.mObjectTint);
    WriteSkyChunk(file, sky);
    WriteFogChunk(file, MakeHazeFog(sky, 10, 100));
}

static void UseAndClear()
{
    BuildFogTable();
    ResetSky();
    ResetFog();
}

ReaderFixture Fixture_Sky()
{
    return {StartReaders, WriteSkyAndFog, UseAndClear};
}
}
