/*
 * Supplies a reader fixture for subtitles: one function registers the reader for SUBT chunks, and
 * the other writes two films with one entry each as its input.
 */
#include "core/text/name_hash.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "scenes/films/movie_subtitles.h"
#include "tests/resources/reader_fixtures.h"

namespace Kovra
{
static void RegisterSubtitles()
{
    SetChunkReader(ChunkCode("SUBT"), ReadSubtitleChunk);
}

static void WriteSubtitles(ChunkFileWriter &file)
{
    DynamicArray<SubtitleSet> films;
    for (const char *name : {"a", "b"})
    {
        SubtitleSet film;
        film.mFilm = HashName(name);
        film.mEntries.GrowAndAppend({.mText = HashName(name), .mStart = 1, .mEnd = 2});
        films.GrowAndAppend(std::move(film));
    }
    // The span only points into films, which must live until this call returns.
    WriteSubtitleChunk(file, {films.begin(), films.GetCount()});
}

ReaderFixture Fixture_Subtitles()
{
    return {RegisterSubtitles, WriteSubtitles};
}
}
