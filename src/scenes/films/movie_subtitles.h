#pragma once

// The subtitles of films: for each film, by the hash of its file's name, lines with the times at which they are shown.
// Data brings them in a "SUBT" chunk, which replaces the one before it. The texts are those of spoken lines; a "|"
// splits one into two that follow each other.
//
// Main thread, but for the reader.

#include "core/containers/dynamic_array.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

struct SubtitleEntry
{
    NameHash mText = 0;
    f32 mStart = 0; // seconds of the film
    f32 mEnd = 0;
};

struct SubtitleSet
{
    NameHash mFilm = 0;
    DynamicArray<SubtitleEntry> mEntries;
};

/// Loader thread.
bool ReadSubtitleChunk(const ChunkHeader &header, Stream &stream);
void WriteSubtitleChunk(Stream &stream, Span<const SubtitleSet> sets);

/// Returns null if no line is shown. outOpacity: 0 to 1, only set with a line. The text is valid until the next call.
const char16_t *FindSubtitleLine(NameHash film, f32 time, f32 &outOpacity);

/// Call within a frame.
void ShowMovieSubtitle(NameHash film, f32 time);

void ClearSubtitleTable();
}
