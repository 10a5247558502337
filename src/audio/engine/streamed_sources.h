#pragma once

// Sounds that stay in their file and are read while they play: music, speech, long ambience. A chunk "ASTS" lists them.

#include "audio/engine/wave_format.h"

namespace Kovra
{
struct ChunkHeader;

/// A wave file inside a larger file.
struct StreamedSource
{
    char mPath[256] = {};
    u32 mOffset = 0;
    u32 mSize = 0;
    bool mLoops = false;
};

/// Returns false if there is none. Thread-safe.
bool FindStreamedSource(NameHash name, StreamedSource &outSource);

/// Replaces a source of the same name. Thread-safe.
bool AddStreamedSource(const char *name, const StreamedSource &source);

/// Logs on the console why a source can't be played, once for each source. Thread-safe.
void ReportStreamedSource(NameHash name, const char *reason);

void ClearStreamedSources();

/// Loader thread.
bool ReadStreamedSourcesChunk(const ChunkHeader &header, Stream &stream);

struct StreamedWave
{
    const char *mName;
    WaveFormat mFormat;
    Span<const i16> mSamples;
    bool mLoops = false;
};

/// Writes the list, followed by the waves in the same chunk. The stream's positions must be those of the file.
void WriteStreamedSourcesChunk(Stream &stream, Span<const StreamedWave> waves);
}
