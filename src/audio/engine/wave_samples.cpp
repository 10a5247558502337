#include "audio/engine/wave_samples.h"

#include "audio/engine/streamed_sources.h"
#include "core/console/print.h"
#include "core/containers/dynamic_array.h"
#include "core/memory/aligned.h"
#include "core/streams/primitives.h"
#include "core/text/name_hash.h"
#include "core/threads/worker_queue.h"
#include "resources/files/uncounted_file.h"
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
    ~StoredWave()
    {
        if (mWave)
        {
            mWave->mIsStored = false;
        }
        RemoveWaveUser(mWave);
    }

    WaveSample *mWave;
};
}

static LoadSetStore<StoredWave> sWaves;

// Waves with a source file. The queue is created for the first load.
static WorkerQueue *sLoadQueue;
static DynamicArray<WaveSample *> sLoadingWaves; // counts as a user of each

WaveSample::~WaveSample()
{
    FreeHeap(mSamples.mData);
    delete mSourceFile;
}

bool WaveSample::IsReady() const
{
    return (!mSourceFile || (mLoadReferences > 0 && !mIsLoading.IsSet())) && !mSamples.IsEmpty();
}

/// Frees the samples if only the store still uses the wave, and it can be loaded again.
static void FreeUnwantedSamples(WaveSample &wave)
{
    if (wave.mSourceFile && wave.mLoadReferences == 0 && wave.mUsers == 1 && wave.mIsStored && !wave.mIsLoading.IsSet())
    {
        FreeHeap(std::exchange(wave.mSamples, {}).mData);
    }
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
    else if (wave)
    {
        FreeUnwantedSamples(*wave);
    }
}

void ClearWaveSamples()
{
    delete std::exchange(sLoadQueue, nullptr);
    for (WaveSample *wave : sLoadingWaves)
    {
        RemoveWaveUser(wave);
    }
    sLoadingWaves.ClearBuffer();
    sWaves.ClearStore();
}

/// Keeps the block that PCM was read into, and sets `data` to null. Returns false if out of memory.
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

WaveSample *AddWaveOfFile(NameHash name, const StreamedSource &file)
{
    StoredWave *stored = new (std::nothrow) StoredWave{new (std::nothrow) WaveSample};
    if (!stored || !stored->mWave || !(stored->mWave->mSourceFile = new (std::nothrow) StreamedSource(file)))
    {
        delete stored;
        return nullptr;
    }
    stored->mWave->mLoops = file.mLoops;
    stored = sWaves.InsertStoreEntry(name, stored);
    return stored ? stored->mWave : nullptr;
}

/// Queue's thread. A wave that can't be read never becomes ready.
static void LoadWaveResource(void *object, u64)
{
    WaveSample &wave = *static_cast<WaveSample *>(object);
    UncountedFile file;
    Stream *stream = file.Open(wave.mSourceFile->mPath);
    if (stream && file.Seek(wave.mSourceFile->mOffset))
    {
        ReadWave(wave, wave.mSourceFile->mPath, *stream);
    }
    wave.mIsLoading.Set(false);
}

static bool QueueWaveLoad(WaveSample &wave)
{
    constexpr u32 kMostQueued = 8;
    if (!sLoadQueue)
    {
        sLoadQueue = new (std::nothrow) WorkerQueue(kMostQueued, 1, StackClass::Default, "Dynamic audio buffers");
    }
    wave.mIsLoading.Set(true);
    if (!sLoadQueue || !sLoadingWaves.GrowArray() || !sLoadQueue->TryPostWorkerJob(LoadWaveResource, &wave, 0))
    {
        wave.mIsLoading.Set(false);
        return false;
    }
    AddWaveUser(wave);
    return sLoadingWaves.AppendToArray(&wave);
}

bool WaveSample::AddLoadReference()
{
    const bool isTaken =
        mSourceFile && (mLoadReferences > 0 || mIsLoading.IsSet() || !mSamples.IsEmpty() || QueueWaveLoad(*this));
    mLoadReferences += isTaken;
    return isTaken;
}

u32 WaveSample::ReleaseLoadReference()
{
    mLoadReferences -= mLoadReferences > 0;
    FreeUnwantedSamples(*this);
    return mLoadReferences;
}

void UpdateWaveLoads()
{
    for (u32 index = sLoadingWaves.GetCount(); index-- > 0;)
    {
        if (!sLoadingWaves[index]->mIsLoading.IsSet())
        {
            RemoveWaveUser(sLoadingWaves[index]);
            sLoadingWaves.RemoveArrayElements(index);
        }
    }
}

void WriteWaveResource(Stream &stream, const char *name, const WaveFormat &format, Span<const i16> samples, bool loops)
{
    const u32 body =
        BeginResource(stream, {.mKind = ResourceKind::Sound, .mName = name, .mFlags = loops ? kLoopFlag : 0});
    WriteRiffWave(stream, format, samples);
    EndResource(stream, body);
}
}
