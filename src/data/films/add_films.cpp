// The films of missions: "make films" records them from the game (tests/scenes/recorded_films_test.cpp), and they are
// kept here. The game also runs without them.

#include "core/text/name_hash.h"
#include "data/data_set.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"
#include "scenes/films/movie_subtitles.h"

#include <fstream>
#include <iterator>
#include <vector>

namespace Kovra
{
namespace
{
struct FilmLine
{
    const char *mText; // key of a spoken text
    f32 mStart, mEnd;  // seconds
};
}

static constexpr char kFortFilm[] = "Films\\Fort_LVL01.ogv";
static constexpr FilmLine kFortLines[] = {
    {"Opening.Dark", 2.6f, 6}, {"Opening.Column", 7.7f, 12.4f}, {"Opening.Part", 15, 18.6f}};

void AddFilms(DataSet &data)
{
    std::ifstream input(FILMS "/Fort_LVL01.ogv", std::ios::binary);
    const std::vector<char> bytes(std::istreambuf_iterator<char>(input), {});
    if (bytes.empty())
    {
        return;
    }
    data.SetPlainFile(kFortFilm, {reinterpret_cast<const u8 *>(bytes.data()), static_cast<u32>(bytes.size())});
    SubtitleSet lines;
    lines.mFilm = HashName(kFortFilm);
    for (const FilmLine &line : kFortLines)
    {
        lines.mEntries.GrowAndAppend({HashName(line.mText), line.mStart, line.mEnd});
    }
    WriteSubtitleChunk(data.File(Names::kCommonFile), {&lines, 1});
}
}
