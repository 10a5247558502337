#pragma once

// Waves that are in memory, by the hash of their name. They come from resources of the kind Sound and stay as long as
// their load set, or the last voice that plays them.

#include "audio/engine/wave_format.h"

namespace Kovra
{
struct Resource;

struct WaveSample
{
    WaveSample() = default;
    ~WaveSample();
    WaveSample(const WaveSample &) = delete;
    WaveSample &operator=(const WaveSample &) = delete;

    /// It can be played. No wave is ever on its way: all come whole with their resource.
    bool IsReady() const { return !mSamples.IsEmpty(); }

    WaveFormat mFormat; // of the file
    Span<i16> mSamples; // its own; decoded, frame after frame. None when the format can't be played.
    bool mLoops = false;
    u32 mUsers = 1; // the store and the voices. Main thread, once it is in the store.
};

/// Null when there is none. Any thread may ask; only the main thread may use the wave.
WaveSample *FindWaveSample(NameHash name);

/// Keeps a wave beyond its load set.
void AddWaveUser(WaveSample &wave);
/// Null is fine.
void RemoveWaveUser(WaveSample *wave);

void ClearWaveSamples();

/// Loader thread. The first wave of a name stays.
bool ReadWaveResource(const Resource &resource, Stream &stream);
void WriteWaveResource(Stream &stream, const char *name, const WaveFormat &format, Span<const i16> samples, bool loops);
}
