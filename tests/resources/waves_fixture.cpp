#include "audio/audio.h"
#include "audio/engine/streamed_sources.h"
#include "audio/engine/wave_samples.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/stores/resource_chunks.h"
#include "tests/resources/reader_fixtures.h"

namespace Kovra
{
static void StartReaders()
{
    StartResourceChunks();
    RegisterAudioReaders();
}

static void WriteWaves(ChunkFileWriter &file)
{
    i16 samples[48];
    for (u32 index = 0; index < 48; ++index)
    {
        samples[index] = static_cast<i16>(index * index * 10);
    }
    WriteWaveResource(file, "click", MakePcmFormat(1, 22050), {samples, 8}, false);
    WriteWaveResource(file, "hum", MakeAdpcmFormat(2, 44100, 22), samples, true);
    const StreamedWave streamed[] = {{"wind", MakePcmFormat(2, 44100), {samples, 4}, true},
                                     {"line", MakePcmFormat(1, 22050), {samples, 3}}};
    WriteStreamedSourcesChunk(file, streamed);
}

static void ClearWaves()
{
    ClearWaveSamples();
    ClearStreamedSources();
}

ReaderFixture Fixture_Waves()
{
    return {StartReaders, WriteWaves, ClearWaves};
}
}
