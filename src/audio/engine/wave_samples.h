#pragma once

// Waves in memory, by the hash of their name. They come from resources of the kind Sound and live as long as their load
// set, or the last voice that plays them.

#include "audio/engine/wave_format.h"
#include "core/threads/flag.h"

namespace Kovra
{
struct Resource;
struct StreamedSource;

struct WaveSample
{
    WaveSample() = default;
    ~WaveSample();
    WaveSample(const WaveSample &) = delete;
    WaveSample &operator=(const WaveSample &) = delete;

    /// True if it can be played.
    bool IsReady() const;

    /// Returns false, without adding a reference, if the wave has no source file or too many waves wait to be loaded.
    bool AddLoadReference();
    /// Returns how many references are left. Voices play on.
    u32 ReleaseLoadReference();

    WaveFormat mFormat; // of the file
    Span<i16> mSamples; // owned; decoded and interleaved. Empty if the format can't be played.
    bool mLoops = false;
    u32 mUsers = 1; // the store and the voices. Main thread, once it is in the store.
    bool mIsStored = true;

    StreamedSource *mSourceFile = nullptr; // owned
    u32 mLoadReferences = 0;
    Flag mIsLoading; // while set, format and samples belong to the thread that loads them
};

/// Returns null if there is none. Any thread may ask; only the main thread may use the wave.
WaveSample *FindWaveSample(NameHash name);

/// Keeps a wave beyond its load set.
void AddWaveUser(WaveSample &wave);
/// `wave` may be null.
void RemoveWaveUser(WaveSample *wave);

/// Adds a wave that is loaded from its file on demand. The first wave of a name stays. Returns null if out of memory.
WaveSample *AddWaveOfFile(NameHash name, const StreamedSource &file);

/// Once a frame: frees the samples of waves that were released while they were being loaded.
void UpdateWaveLoads();

void ClearWaveSamples();

/// Loader thread. The first wave of a name stays.
bool ReadWaveResource(const Resource &resource, Stream &stream);
void WriteWaveResource(Stream &stream, const char *name, const WaveFormat &format, Span<const i16> samples, bool loops);
}
