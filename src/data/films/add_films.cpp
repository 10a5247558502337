// The films of missions: "make films" records them from the game (tests/scenes/recorded_films_test.cpp), and they are
// kept here. The game also runs without them.

#include "core/text/name_hash.h"
#include "data/data_set.h"
#include "data/texts/spoken_texts.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"
#include "scenes/films/movie_subtitles.h"

#include <cstdio>
#include <fstream>
#include <iterator>
#include <string>
#include <utility>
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

struct Film
{
    const char *mFile;
    std::vector<FilmLine> mLines;
};
}

void AddFilms(DataSet &data)
{
    const Film films[] = {
        {"Fort_LVL01.ogv", {{"Opening.Dark", 2.6f, 6}, {"Opening.Column", 7.7f, 12.4f}, {"Opening.Part", 15, 18.6f}}},
    };
    DynamicArray<SubtitleSet> subtitles;
    for (const Film &film : films)
    {
        std::ifstream input(std::string(FILMS "/") + film.mFile, std::ios::binary);
        const std::vector<char> bytes(std::istreambuf_iterator<char>(input), {});
        if (bytes.empty())
        {
            std::fprintf(stderr, "The film %s isn't in %s\n", film.mFile, FILMS);
            continue;
        }
        const std::string path = std::string("Films\\") + film.mFile;
        data.SetPlainFile(path.c_str(), {reinterpret_cast<const u8 *>(bytes.data()), static_cast<u32>(bytes.size())});
        SubtitleSet lines;
        lines.mFilm = HashName(path.c_str());
        for (const FilmLine &line : film.mLines)
        {
            if (!IsSpokenText(line.mText))
            {
                std::fprintf(stderr, "The film %s has the subtitle %s, which isn't spoken\n", film.mFile, line.mText);
            }
            lines.mEntries.GrowAndAppend({HashName(line.mText), line.mStart, line.mEnd});
        }
        subtitles.GrowAndAppend(std::move(lines));
    }
    WriteSubtitleChunk(data.File(Names::kCommonFile), subtitles);
}
}
