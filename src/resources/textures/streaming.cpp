/*
 * Keeps the list of streamed textures and loads them one at a time. Drawing code raises priorities
 * without a lock; once a frame the main thread submits a job that picks a texture and hands it
 * through sRequest to the streaming thread, which reads it from its file and shows it. The
 * semaphores mIdle and mWork pass the request back and forth, so there is never more than one.
 * Prefetching and forced loads use the same loading function on the calling thread. Where both
 * locks are needed, the load lock is taken before the texture lock.
 */
#include "resources/textures/streaming.h"

#include "core/containers/dynamic_string.h"
#include "core/streams/stream.h"
#include "core/threads/flag.h"
#include "core/threads/lock.h"
#include "core/threads/main_thread.h"
#include "core/threads/named_thread.h"
#include "core/threads/semaphore.h"
#include "core/threads/task_system.h"
#include "core/time/clock.h"
#include "core/time/frame_timer.h"
#include "resources/files/data_file.h"
#include "resources/files/data_stream.h"
#include "resources/textures/streaming_store.h"
#include "resources/textures/texture_formats.h"
#include "resources/textures/texture_loading.h"

#include <algorithm>
#include <atomic>
#include <strings.h>
#include <utility>

namespace Kovra
{
using State = StreamedTexture::State;

static void RunSchedule();

namespace
{
constexpr u32 kMostFiles = 4;
constexpr u32 kMostViews = 4;

struct StreamingFile
{
    DynamicString mPath;
    Stream *mStream = nullptr; // null also when it can't be opened
};

/// Loads one texture or waits for the next one. Who takes mIdle may hand it one, and gives it back otherwise.
struct StreamingThread
{
    // Starts at 0, so nothing can be handed over before the thread is running.
    Semaphore mIdle{0, 1};
    // Room for two signals: a request that hasn't been picked up yet, and the one to stop.
    Semaphore mWork{0, 2};
    Semaphore mStopped{0, 1};
    Flag mStop;
    SingleCallJob mSchedule{RunSchedule};
};
}

// Held for a whole load. Guards the files and the request.
static ReentrantLock sLoadLock;
static StreamingFile sFiles[kMostFiles];
static u32 sFileCount = 0;
static bool sAreFilesOpen = false;
static StreamedTexture *sRequest = nullptr; // set while the thread is idle

// Held for a moment, inside the other. Guards the textures, except for how much they are wanted.
static ReentrantLock sTextureLock;
static StreamedTexture sTextures[kMaxTextures];
static u32 sTextureCount = 0;
static u32 sBudget = 300 << 20;

// Read without a lock. FindTextureOf stores with release and FindStreamedTexture loads with
// acquire, so whoever sees a place also sees the entry that was filled in before it.
static std::atomic<u16> sPlaces[kMaxTextures]; // in sTextures, of each texture index, plus 1; 0 for none
static std::atomic<u32> sWantedFrame = 0;      // priorities are raised for this one

static StreamingThread *sThread = nullptr;

// The views with which the current schedule was started.
static StreamingView sViews[kMostViews];
static u32 sViewCount = 0;
static u32 sFrame = 0;

static Span<StreamedTexture> GetTextures()
{
    return {sTextures, sTextureCount};
}

/// Any thread.
static StreamedTexture *FindStreamedTexture(i32 texture)
{
    const i32 inTable = GetTexturePlace(texture);
    const u16 place = inTable != kNoTexture ? sPlaces[inTable].load(std::memory_order_acquire) : 0;
    return place != 0 ? &sTextures[place - 1] : nullptr;
}

void RaiseStreamPriority(i32 texture, u32 priority)
{
    StreamedTexture *streamed = priority != 0 ? FindStreamedTexture(texture) : nullptr;
    if (streamed)
    {
        streamed->RaisePriority(sWantedFrame.load(std::memory_order_relaxed), priority);
    }
}

i32 AddStreamingFile(const char *path)
{
    const ScopedLock lock(sLoadLock);
    for (u32 file = 0; file < sFileCount; ++file)
    {
        // Ignores case, so a path that is listed twice gets one index and one stream. The search
        // comes before the refusals, so a known path is still found once the files are open.
        if (strcasecmp(sFiles[file].mPath.GetText(), path) == 0)
        {
            return static_cast<i32>(file);
        }
    }
    if (sAreFilesOpen || sFileCount == kMostFiles || !sFiles[sFileCount].mPath.AssignText(path))
    {
        return -1;
    }
    return static_cast<i32>(sFileCount++);
}

/// Under the texture lock.
static void FindTextureOf(StreamedTexture &streamed)
{
    streamed.mTexture = GetTextureIndex(streamed.mKey);
    if (const i32 place = GetTexturePlace(streamed.mTexture); place != kNoTexture)
    {
        sPlaces[place].store(static_cast<u16>(&streamed - sTextures + 1), std::memory_order_release);
    }
}

bool AddStreamedTexture(const StreamedTexture &texture)
{
    const ScopedLock lock(sTextureLock);
    if (sTextureCount == kMaxTextures)
    {
        return false;
    }
    // The entry has to be complete before FindTextureOf makes it visible to other threads. One
    // whose texture has no index yet is added too; the frame update looks for it again.
    sTextures[sTextureCount] = texture;
    FindTextureOf(sTextures[sTextureCount]);
    ++sTextureCount;
    return true;
}

bool HasStreamedTextures()
{
    return sTextureCount != 0;
}

bool HasStreamingBegun()
{
    // May wait as long as a load takes, since a load holds this lock throughout.
    const ScopedLock lock(sLoadLock);
    return sAreFilesOpen;
}

static void OpenFiles()
{
    // Does its work once, at the first load. A file that can't be opened keeps a null stream and
    // isn't tried again by later loads.
    for (u32 file = 0; file < sFileCount && !sAreFilesOpen; ++file)
    {
        sFiles[file].mStream = OpenDataStream(sFiles[file].mPath.GetText());
    }
    sAreFilesOpen = true;
}

static void CloseFiles()
{
    for (StreamingFile &file : sFiles)
    {
        CloseDataStream(std::exchange(file.mStream, nullptr));
        file.mPath.FreeString();
    }
    sFileCount = 0;
    sAreFilesOpen = false;
}

/// Under the load lock.
static void LoadStreamedTexture(StreamedTexture &texture)
{
    {
        // Claims the texture under the short lock, then lets go of that lock for the slow reading
        // so that the main thread can go on. The Loading state and the load lock protect the
        // texture meanwhile.
        const ScopedLock lock(sTextureLock);
        // Its index may have been released since it was chosen.
        if (texture.mState != State::Absent || texture.mTexture == kNoTexture)
        {
            return;
        }
        texture.mState = State::Loading;
    }
    OpenFiles();
    Ref<TextureView> view;
    Stream *stream = sFiles[texture.mFile].mStream;
    const bool isLoaded = stream && SeekDataFile(stream->GetFileHandle(), texture.mOffset) &&
                          LoadTextureView(*stream, texture.mSize, texture.mTexture, texture.mOptions, view);

    // SetStreamingBudget may have marked the texture as stale during the reading. Then it starts
    // to leave at once instead of being shown.
    const ScopedLock lock(sTextureLock);
    texture.mView = view;
    // One that can't be loaded counts as there, or it would be tried again and again.
    texture.mMemory = isLoaded && view ? static_cast<u32>(GetTextureByteSize(view->GetTexture())) : 1;
    texture.mIsStale ? texture.StartLeaving() : texture.Show();
}

static void RunStreamingThread(void *argument)
{
    StreamingThread &thread = *static_cast<StreamingThread *>(argument);
    while (!thread.mStop.IsSet())
    {
        // The load lock is free here, as the one taken below ends with each pass.
        thread.mIdle.SignalSemaphore();
        thread.mWork.WaitSemaphore();
        // Taken before the request is read, so that ResetTextureStreaming, under the same lock,
        // can withdraw a request that was handed over but not begun.
        const ScopedLock lock(sLoadLock);
        StreamedTexture *request = std::exchange(sRequest, nullptr);
        if (request && !thread.mStop.IsSet())
        {
            LoadStreamedTexture(*request);
        }
    }
    // Has to be the last use of thread, because StopTextureStreamingThread deletes it after this
    // signal.
    thread.mStopped.SignalSemaphore();
}

void StartTextureStreamingThread()
{
    StopTextureStreamingThread();
    sThread = new StreamingThread;
    // If this fails, sThread is null again and no job is submitted. PrefetchLevelTextures and
    // ForceStreamTexture still work, as they load on the calling thread.
    if (!CreateThreadNamed("TextureStreamingThread", RunStreamingThread, sThread, StackClass::Default))
    {
        delete std::exchange(sThread, nullptr);
    }
}

void StopTextureStreamingThread()
{
    if (sThread)
    {
        // The job uses sThread, so it has to end first. The flag is set before the signal, so that
        // the thread sees it on waking and drops a request that is still pending.
        WaitForTextureStreaming();
        sThread->mStop.Set(true);
        sThread->mWork.SignalSemaphore();
        sThread->mStopped.WaitSemaphore();
        delete std::exchange(sThread, nullptr);
    }
}

/// On a task worker, while the main thread draws.
static void RunSchedule()
{
    // Fails while a load is running, and then nothing is chosen in this frame. The wanted frame
    // still moves on, so priorities raised later count for the new one.
    if (!sThread->mIdle.TryAcquireSemaphore())
    {
        sWantedFrame = sFrame;
        return;
    }
    // sWantedFrame is still the frame of the previous job here, so what the sources raise now is
    // judged together with what was raised since then. It moves to sFrame only after the choice.
    for (u32 view = 0; view < sViewCount; ++view)
    {
        AskStreamingSources(sViews[view]);
    }
    StreamedTexture *next;
    {
        const ScopedLock lock(sTextureLock);
        next = ScheduleStreaming(GetTextures(), sWantedFrame, sFrame, sBudget);
    }
    sWantedFrame = sFrame;
    // Written before the signal, because the thread reads it as soon as mWork lets it through.
    // With nothing to load, mIdle is given back, or no later job could acquire it.
    sRequest = next;
    (next ? sThread->mWork : sThread->mIdle).SignalSemaphore();
}

void TextureStreamingFrameUpdate(Span<const StreamingView> views)
{
    CheckMainThread();
    // The job reads the views and sFrame without a lock, so the previous one has to end before
    // they change.
    WaitForTextureStreaming();
    {
        const ScopedLock lock(sTextureLock);
        for (StreamedTexture &texture : GetTextures())
        {
            // Catches textures that had no index when they were added, or lost it in
            // ForgetStreamedTexture.
            if (texture.mTexture == kNoTexture)
            {
                FindTextureOf(texture);
            }
            // Counts down only while the texture is leaving: with 3 updates left, it is released
            // in the third update from now.
            if (texture.mState == State::Leaving && --texture.mUpdatesLeft == 0)
            {
                texture.Release();
            }
        }
    }
    // Views beyond the first four are ignored.
    sViewCount = std::min(views.mCount, kMostViews);
    std::copy(views.mData, views.mData + sViewCount, sViews);
    sFrame = gFrameTimer.mFrameCounter;
    if (sThread)
    {
        SubmitJob(&sThread->mSchedule);
    }
}

void WaitForTextureStreaming()
{
    if (sThread)
    {
        WaitJob(&sThread->mSchedule);
    }
}

/// The priority of what was loaded, 0 when nothing more is wanted or fits.
static u32 StreamTexturesNow()
{
    // Held from the choice to the end of the load, so the streaming thread can't load anything in
    // between.
    const ScopedLock loadLock(sLoadLock);
    StreamedTexture *best;
    {
        const ScopedLock lock(sTextureLock);
        best = FindMostWanted(GetTextures(), sWantedFrame, sBudget);
        // Evicts nothing to make room: if the most wanted texture doesn't fit, the result is 0 and
        // the prefetching ends.
        if (!best || !MeasureStreaming(GetTextures(), sBudget).Fits(*best))
        {
            return 0;
        }
    }
    LoadStreamedTexture(*best);
    return best->GetPriority(sWantedFrame);
}

void PrefetchLevelTextures(const StreamingView &view)
{
    constexpr u32 kClearlySeen = 10000;
    constexpr u64 kLongest = kTicksPerSecond * 3 / 2;
    CheckMainThread();
    WaitForTextureStreaming();
    {
        const ScopedLock lock(sTextureLock);
        for (StreamedTexture &texture : GetTextures())
        {
            FindTextureOf(texture);
        }
    }
    AskStreamingSources(view);
    const u64 start = ReadPerformanceCounter();
    // The load that ends the loop has already been done: with priorities 15000, 12000, 9000 and
    // 8000, the first three are loaded. The time is checked between loads, so the last one may run
    // past the limit.
    while (StreamTexturesNow() >= kClearlySeen && ReadPerformanceCounter() - start < kLongest)
    {
    }
}

bool ForceStreamTexture(i32 texture, bool reload)
{
    CheckMainThread();
    const ScopedLock loadLock(sLoadLock);
    StreamedTexture *streamed = FindStreamedTexture(texture);
    if (!streamed)
    {
        return false;
    }
    {
        const ScopedLock lock(sTextureLock);
        // One that is leaving is brought back without reading its file. It can't be in the middle
        // of a load, as the load lock is held.
        if (streamed->mState != State::Absent && !reload && !streamed->mIsStale)
        {
            streamed->Show();
            return true;
        }
        // LoadStreamedTexture skips whatever isn't absent, so the old view has to go first.
        streamed->Release();
    }
    LoadStreamedTexture(*streamed);
    return true;
}

bool HasStreamedEntry(i32 texture)
{
    return FindStreamedTexture(texture) != nullptr;
}

bool IsStreamedTextureResident(i32 texture)
{
    const StreamedTexture *streamed = FindStreamedTexture(texture);
    const ScopedLock lock(sTextureLock);
    // A texture that is loading or leaving doesn't count.
    return streamed && streamed->mState == State::Resident;
}

f32 MaterialStreamedFraction(Span<const i32> textures)
{
    u32 streamed = 0;
    u32 resident = 0;
    for (const i32 texture : textures)
    {
        // Of five textures with four streamed and three of those resident, the result is 3 / 4 =
        // 0.75.
        streamed += HasStreamedEntry(texture);
        resident += IsStreamedTextureResident(texture);
    }
    return streamed != 0 ? static_cast<f32>(resident) / static_cast<f32>(streamed) : 1;
}

void SetStreamingBudget(u32 bytes)
{
    CheckMainThread();
    const ScopedLock lock(sTextureLock);
    sBudget = bytes;
    for (StreamedTexture &texture : GetTextures())
    {
        // What is present stops counting against the new budget, since all of it is on its way
        // out: resident textures start to leave now, one being loaded does when it is done, and
        // those already leaving keep their countdown.
        texture.mMemory = 0;
        texture.mIsStale = texture.mState != State::Absent;
        if (texture.mState == State::Resident)
        {
            texture.StartLeaving();
        }
    }
}

u32 GetStreamingBudget()
{
    const ScopedLock lock(sTextureLock);
    return sBudget;
}

void ResetTextureStreaming()
{
    CheckMainThread();
    WaitForTextureStreaming();
    const ScopedLock loadLock(sLoadLock);
    const ScopedLock lock(sTextureLock);
    // The thread may have been signalled without having taken the request yet. It then finds null
    // and goes idle, instead of loading an entry that is cleared below.
    sRequest = nullptr;
    for (StreamedTexture &texture : GetTextures())
    {
        texture.Release();
        texture = {};
    }
    sTextureCount = 0;
    sWantedFrame = 0;
    for (std::atomic<u16> &place : sPlaces)
    {
        place = 0;
    }
    // Also lets AddStreamingFile accept new files, which it refuses while these are open.
    CloseFiles();
}

void ForgetStreamedTexture(i32 texture)
{
    CheckMainThread();
    const i32 place = GetTexturePlace(texture);
    if (place == kNoTexture)
    {
        return;
    }
    const ScopedLock loadLock(sLoadLock); // waits for a load that needs the index
    const ScopedLock lock(sTextureLock);
    // Goes through all entries, because several with the same key share an index while sPlaces
    // names just one of them. They stay in the list, so the frame update can find the texture
    // again by its key.
    for (StreamedTexture &streamed : GetTextures())
    {
        if (streamed.mTexture == texture)
        {
            streamed.Release();
            streamed.mTexture = kNoTexture;
            // Atomic because RaiseStreamPriority takes no lock.
            __atomic_store_n(&streamed.mWanted, 0, __ATOMIC_RELAXED);
        }
    }
    sPlaces[place] = 0;
}
}
