#pragma once

// Waves that are in memory, by the hash of their name. They come from resources of the kind Sound and stay as long as
// their load set, or the last voice that plays them.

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

    /// It can be played.
    bool IsReady() const;

    /// False, and none is taken, without a source file and while too many waves wait to be loaded.
    bool AddLoadReference();
    /// Returns how many are left. Voices play on.
    u32 ReleaseLoadReference();

    WaveFormat mFormat; // of the file
    Span<i16> mSamples; // its own; decoded, frame after frame. None when the format can't be played.
    bool mLoops = false;
    u32 mUsers = 1; // the store and the voices. Main thread, once it is in the store.
    bool mIsStored = true;

    StreamedSource *mSourceFile = nullptr; // its own
    u32 mLoadReferences = 0;
    Flag mIsLoading; // while set, format and samples belong to the thread that loads them
};

/// Null when there is none. Any thread may ask; only the main thread may use the wave.
WaveSample *FindWaveSample(NameHash name);

/// Keeps a wave beyond its load set.
void AddWaveUser(WaveSample &wave);
/// Null is fine.
void RemoveWaveUser(WaveSample *wave);

/// A wave that stays in its file until it is wanted. Null when there is no memory; the first wave of a name stays.
WaveSample *AddWaveOfFile(NameHash name, const StreamedSource &file);

/// Once a frame: frees the samples of waves that were let go while they were being loaded.
void UpdateWaveLoads();

void ClearWaveSamples();

/// Loader thread. The first wave of a name stays.
bool ReadWaveResource(const Resource &resource, Stream &stream);
void WriteWaveResource(Stream &stream, const char *name, const WaveFormat &format, Span<const i16> samples, bool loops);
}
