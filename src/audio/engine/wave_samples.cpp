#include "audio/engine/wave_samples.h"

#include "core/console/print.h"
#include "core/memory/aligned.h"
#include "core/streams/primitives.h"
#include "core/text/name_hash.h"
#include "resources/stores/load_set_store.h"
#include "resources/stores/resource_chunks.h"

#include <new>

namespace Kovra
{
namespace
{
constexpr u32 kLoopFlag = 1;

/// The store as one of a wave's users.
struct StoredWave
{
    ~StoredWave() { RemoveWaveUser(mWave); }
    WaveSample *mWave;
};
}

static LoadSetStore<StoredWave> sWaves;

WaveSample::~WaveSample()
{
    FreeHeap(mSamples.mData);
}

WaveSample *FindWaveSample(NameHash name)
{
    const StoredWave *stored = sWaves.FindStoreEntry(name);
    return stored ? stored->mWave : nullptr;
}

void AddWaveUser(WaveSample &wave)
{
    ++wave.mUsers;
}

void RemoveWaveUser(WaveSample *wave)
{
    if (wave && --wave->mUsers == 0)
    {
        delete wave;
    }
}

void ClearWaveSamples()
{
    sWaves.ClearStore();
}

/// PCM stays in the block that it was read into: `data` is null then. False when there is no memory.
static bool TakeSamples(WaveSample &wave, void *&data, u32 size)
{
    const u32 frames = CountWaveFrames(wave.mFormat, size);
    const u32 channels = wave.mFormat.mChannels;
    if (wave.mFormat.mTag != WaveTag::Adpcm || frames == 0)
    {
        wave.mSamples = {static_cast<i16 *>(std::exchange(data, nullptr)), frames * channels};
        return true;
    }
    i16 *samples = static_cast<i16 *>(AllocHeapArray(channels * sizeof(i16), frames));
    if (!samples)
    {
        return false;
    }
    DecodeWave(wave.mFormat, {static_cast<const u8 *>(data), size}, samples);
    wave.mSamples = {samples, frames * channels};
    return true;
}

/// A wave that can't be played is kept without samples, so that it is reported once.
static bool ReadWave(WaveSample &wave, const char *name, Stream &stream)
{
    RiffWave file;
    void *data = nullptr;
    bool isRead = ReadRiffWave(stream, file, &data);
    if (isRead)
    {
        wave.mFormat = file.mFormat;
        if (const char *reason = FindWhyUnplayable(wave.mFormat))
        {
            ConsolePrint(u"Sound %S can't be played: %S", name, reason);
        }
        else
        {
            isRead = TakeSamples(wave, data, file.mDataSize);
        }
    }
    FreeHeap(data);
    return isRead;
}

static bool AddWave(NameHash name, const Resource &resource, Stream &stream)
{
    StoredWave *stored = new (std::nothrow) StoredWave{new (std::nothrow) WaveSample};
    if (!stored || !stored->mWave || !ReadWave(*stored->mWave, resource.mName, stream))
    {
        delete stored;
        return false;
    }
    stored->mWave->mLoops = resource.mFlags & kLoopFlag;
    return sWaves.InsertStoreEntry(name, stored) != nullptr;
}

bool ReadWaveResource(const Resource &resource, Stream &stream)
{
    const NameHash name = HashName(resource.mName);
    if (!sWaves.ShareStoreEntry(name) && !AddWave(name, resource, stream))
    {
        return false;
    }
    SkipStreamBytes(stream, stream.GetReadableBytes());
    return true;
}

void WriteWaveResource(Stream &stream, const char *name, const WaveFormat &format, Span<const i16> samples, bool loops)
{
    const u32 body =
        BeginResource(stream, {.mKind = ResourceKind::Sound, .mName = name, .mFlags = loops ? kLoopFlag : 0});
    WriteRiffWave(stream, format, samples);
    EndResource(stream, body);
}
}
