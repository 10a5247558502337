/*
 * Checks that the subtitles of a film are found by its time, with their opacity, after they have
 * gone through a chunk file as in the game. The helpers build a set, write it to memory, read it
 * back through the registered chunk reader and look lines up in the resulting table. That table,
 * the text tables and the reader are shared by the whole program, so the test sets them up first
 * and clears them at its end.
 */
#include "core/streams/memory_stream.h"
#include "core/text/name_hash.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"
#include "resources/text/languages.h"
#include "resources/text/text_file.h"
#include "resources/text/text_tables.h"
#include "scenes/films/movie_subtitles.h"

#include <gtest/gtest.h>

#include <string>

namespace Kovra
{
static constexpr NameHash kFilm = HashName("Films\\Test.ogv");

static SubtitleSet MakeSet(NameHash film, std::initializer_list<SubtitleEntry> entries)
{
    SubtitleSet set;
    set.mFilm = film;
    for (const SubtitleEntry &entry : entries)
    {
        set.mEntries.GrowAndAppend(entry);
    }
    return set;
}

// Cuts the given number of bytes off the end to imitate a damaged file. True means that reading
// succeeded and the chunk wasn't marked as broken.
static bool Load(const SubtitleSet &set, u32 bytesLost = 0)
{
    ChunkFileWriter file;
    WriteSubtitleChunk(file, {&set, 1});
    const Span<const u8> data = file.Finish();
    MemoryStream stream(Span<const u8>{data.mData, data.mCount - bytesLost});
    return ReadChunks(stream, "subtitles") && stream.mChunk.mState != Stream::ChunkState::Broken;
}

// Makes the text comparable with plain literals, which works for ASCII only. No line gives an
// empty string.
static std::string Find(f32 time, f32 *outOpacity = nullptr)
{
    f32 opacity = -1;
    const char16_t *text = FindSubtitleLine(kFilm, time, outOpacity ? *outOpacity : opacity);
    std::string letters;
    for (; text && *text; ++text)
    {
        letters += static_cast<char>(*text);
    }
    return letters;
}

TEST(MovieSubtitles, ComeAndGoWithTheFilm)
{
    InitTextTables();
    SetChunkReader(ChunkCode("SUBT"), ReadSubtitleChunk);
    const TextData texts[] = {{HashName("WHOLE"), u"It is late."}, {HashName("HALVES"), u"first|other"}};
    ChunkFileWriter file;
    WriteTextChunk(file, HashName(Names::kSpokenTexts), GetLanguageIndex(), texts);
    MemoryStream stream(file.Finish());
    ASSERT_TRUE(ReadChunks(stream, "texts"));

    const SubtitleEntry whole = {HashName("WHOLE"), 2, 4}, halves = {HashName("HALVES"), 10, 20};
    // The second entry overlaps the first from 3 to 4, and the last one names a text that isn't in
    // the table.
    ASSERT_TRUE(Load(MakeSet(kFilm, {whole, {HashName("HALVES"), 3, 5}, halves, {HashName("GONE"), 30, 40}})));
    f32 opacity = 0;
    EXPECT_EQ(Find(2, &opacity), "");
    EXPECT_EQ(Find(2.1f, &opacity), "It is late.");
    // A line fades in: 0.1 s after its start it has reached 0.4.
    EXPECT_NEAR(opacity, 0.4f, 1e-4f);
    EXPECT_EQ(Find(3.5f, &opacity), "It is late.") << "the earlier one wins";
    EXPECT_EQ(opacity, 1);
    // The bar splits a text into parts shown one after the other. For 10 to 20 s the change falls
    // between 14.5 and 14.6.
    EXPECT_EQ(Find(14.5f), "first");
    EXPECT_EQ(Find(14.6f), "other");
    EXPECT_EQ(Find(35), "") << "without a text";

    // A second chunk replaces the first, a damaged one leaves nothing that could be wrong.
    ASSERT_TRUE(Load(MakeSet(HashName("Films\\Other.ogv"), {whole})));
    EXPECT_EQ(Find(3), "");
    Load(MakeSet(kFilm, {whole, halves}), 20);
    // The result isn't compared, since the lookup only has to survive the damaged data.
    Find(3);
    ClearSubtitleTable();
    SetChunkReader(ChunkCode("SUBT"), nullptr);
    ClearTextTables();
}
}
