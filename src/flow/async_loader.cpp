#include "flow/async_loader.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/input/action_map.h"
#include "core/text/format.h"
#include "core/threads/flag.h"
#include "core/threads/main_thread.h"
#include "core/threads/named_thread.h"
#include "core/threads/semaphore.h"
#include "core/time/clock.h"
#include "flow/handed_work.h"
#include "flow/loading_screen.h"
#include "platform/files/files.h"
#include "resources/chunks/chunk_file.h"
#include "resources/files/content_packs.h"
#include "resources/files/data_file.h"
#include "resources/files/data_stream.h"
#include "resources/files/digest.h"
#include "resources/loading/load_sets.h"

#include <atomic>

namespace Kovra
{
namespace
{
constexpr u32 kMostEntries = 20;
constexpr u32 kWorkTime = 10'000; // microseconds per frame for work that the thread has handed over
constexpr u32 kNapTime = 10'000;  // microseconds per frame that the thread gets while there is nothing else to do
constexpr u32 kMostFaults = 10;   // reported to the player per load

enum class LoaderState : u8
{
    Idle,
    Loading,
    Loaded,  // waits until somebody is ready to continue
    Closing, // the loading page closes
    Done,    // until FinishLoading is called
};

struct QueueEntry
{
    char mPath[256];
    void (*mCallback)(); // in place of a file
    u8 *mDigest;
    bool mIsNeeded;
};

/// The files to read. The main thread fills it in, then the reader owns it until mIsRead is set.
struct Load
{
    QueueEntry mEntries[kMostEntries];
    u32 mCount = 0;
    LoadContext mContext;
    bool mIsTracked = true;
    Flag mCancel;
    Flag mIsIncomplete;
    Flag mIsRead;
};

/// The reader's progress, in bytes as they are stored. Only the reader uses it.
struct ReadProgress
{
    u64 mTotal = 0;
    u64 mDone = 0;
    u64 mFileSize = 0;
    const Stream *mFile = nullptr;
};

LoaderState sState;
Load sLoad;
ReadProgress sReadProgress;
std::atomic<f32> sFractionRead;
std::atomic<u32> sFaults;

bool sHasThread;
Flag sStopThread;
Semaphore sWakeThread(0, 1);
Semaphore sThreadEnded(0, 1);

// Console variables
f32 sShownProgress;
bool sIsReadyToContinue = true;
bool sIsProgressTracked = true;
}

// Reading: the loader thread, or the main thread without one

static u64 GetStoredSize(const char *path)
{
    char packPath[kLongestPath];
    u64 size = 0;
    if (ResolveDlcPath(path, packPath, sizeof(packPath)))
    {
        CloseFile(OpenFileToRead(packPath, size));
    }
    return size;
}

static void PublishProgress()
{
    const ReadProgress &progress = sReadProgress;
    f64 done = static_cast<f64>(progress.mDone);
    if (progress.mFile)
    {
        const f64 position = progress.mFile->GetPosition();
        const f64 size = position + progress.mFile->GetBytesLeft();
        done += size > 0 ? static_cast<f64>(progress.mFileSize) * position / size : 0;
    }
    sFractionRead = progress.mTotal ? static_cast<f32>(done / static_cast<f64>(progress.mTotal)) : 0;
}

/// Returns true if the calling thread reads for the loader, not a file of its own.
static bool IsReadingQueue()
{
    return GetLoadContext().mCancel == &sLoad.mCancel;
}

static bool ShouldStopReading()
{
    if (!IsReadingQueue())
    {
        return false;
    }
    PublishProgress();
    return sLoad.mCancel.IsSet();
}

static bool HandChunkToMainThread(void (*read)(void *), void (*drop)(void *), void *chunk)
{
    if (IsMainThread() || !IsReadingQueue())
    {
        return false;
    }
    HandToMainThread(read, drop, chunk);
    return true;
}

static void ReportChunkFault(const ChunkFault &fault)
{
    const u32 number = sFaults++;
    if (number < kMostFaults)
    {
        char type[5] = {};
        for (u32 index = 0; index < 4; ++index)
        {
            const char letter = static_cast<char>(fault.mType >> 8 * index);
            type[index] = letter >= ' ' && letter <= '~' ? letter : '?';
        }
        ConsolePrint(u"%s: %s at byte %d: %s", fault.mFile, type, fault.mOffset, fault.mReason);
    }
    else if (number == kMostFaults)
    {
        ConsolePrint(u"and so on");
    }
}

/// Returns false if the file is missing or damaged.
static bool ReadFile(const QueueEntry &entry)
{
    Stream *stream = OpenDataStream(entry.mPath, entry.mDigest != nullptr);
    if (!stream)
    {
        const bool isThere = FileExists(entry.mPath);
        if (isThere || entry.mIsNeeded)
        {
            ConsolePrint(isThere ? u"%s is damaged or empty" : u"%s is missing", entry.mPath);
        }
        return false;
    }
    sReadProgress.mFile = stream;
    const bool isDataFile = ReadChunks(*stream, entry.mPath);
    if (!isDataFile)
    {
        ConsolePrint(u"%s is damaged: it doesn't begin as a data file", entry.mPath);
    }
    const bool isWhole = isDataFile && stream->mChunk.mState != Stream::ChunkState::Broken;
    sReadProgress.mFile = nullptr;
    u8 digest[kDigestSize];
    CloseDataStream(stream, entry.mDigest ? digest : nullptr);
    for (u32 i = 0; entry.mDigest && i < kDigestSize; ++i)
    {
        entry.mDigest[i] ^= digest[i];
    }
    return isWhole;
}

static void ReadEntry(const QueueEntry &entry)
{
    if (entry.mCallback)
    {
        entry.mCallback();
    }
    else if (!ReadFile(entry) && entry.mIsNeeded)
    {
        sLoad.mIsIncomplete.Set(true);
    }
}

static void MeasureQueue(u64 *outSizes)
{
    sReadProgress = {};
    for (u32 index = 0; index < sLoad.mCount; ++index)
    {
        const QueueEntry &entry = sLoad.mEntries[index];
        outSizes[index] = sLoad.mIsTracked && !entry.mCallback ? GetStoredSize(entry.mPath) : 0;
        sReadProgress.mTotal += outSizes[index];
    }
}

static void ReadQueue()
{
    const LoadContextScope scope(sLoad.mContext);
    u64 sizes[kMostEntries];
    MeasureQueue(sizes);
    for (u32 index = 0; index < sLoad.mCount && !sLoad.mCancel.IsSet(); ++index)
    {
        const QueueEntry &entry = sLoad.mEntries[index];
        sReadProgress.mFileSize = sizes[index];
        ReadEntry(entry);
        sReadProgress.mDone += sizes[index];
        PublishProgress();
    }
    sLoad.mIsRead.Set(true);
}

static void RunLoaderThread(void *)
{
    for (;;)
    {
        sWakeThread.WaitSemaphore();
        if (sStopThread.IsSet())
        {
            break;
        }
        ReadQueue();
    }
    sThreadEnded.SignalSemaphore();
}

// The main thread's side

static bool SetReadyToContinueCommand(bool value, bool noArgument)
{
    if (noArgument)
    {
        return ConsolePrint(u"UserReadyToContinue: %ls", sIsReadyToContinue ? u"TRUE" : u"FALSE");
    }
    SetReadyToContinue(value);
    return true;
}

static void RegisterNames()
{
    const ConsolePermissionScope scope(kConsoleInputLine);
    RegisterFloatVariable(u"Load.Progress", &sShownProgress, 0, 1)->mReadOnly = true;
    RegisterBoolVariable(u"Load.ReadyToContinue", &sIsReadyToContinue)->mReadOnly = true;
    RegisterBoolCommand(u"Load.SetReadyToContinue",
                        SetReadyToContinueCommand,
                        "Sets the value of the 'ready to continue' variable at the end of the loading process.");
}

void InitAsyncLoader(bool withoutThread)
{
    ShutdownAsyncLoader();
    SetChunkLoaderHooks({ShouldStopReading, HandChunkToMainThread});
    SetChunkFaultObserver(ReportChunkFault);
    RegisterNames();
    sIsReadyToContinue = true;
    sIsProgressTracked = true;
    sStopThread.Set(false);
    sHasThread =
        !withoutThread && CreateThreadNamed("Kovra_AsyncLoader Thread", RunLoaderThread, nullptr, StackClass::Default);
}

void ShutdownAsyncLoader()
{
    ResetLoadQueue();
    if (sHasThread)
    {
        sStopThread.Set(true);
        sWakeThread.SignalSemaphore();
        sThreadEnded.WaitSemaphore();
        sHasThread = false;
    }
    SetChunkLoaderHooks({});
    SetChunkFaultObserver(nullptr);
}

void ResetLoadQueue()
{
    CheckMainThread();
    if (sState == LoaderState::Loading)
    {
        StopLoading();
    }
    sState = LoaderState::Idle;
    sLoad.mCount = 0;
    sLoad.mCancel.Set(false);
    sShownProgress = 0;
}

static bool AddEntry(const char *path, void (*callback)(), u8 *digest, bool isNeeded)
{
    CheckMainThread();
    if (sLoad.mCount == kMostEntries || sState == LoaderState::Loading)
    {
        ConsolePrint(u"The loader can't take %s now", path);
        return false;
    }
    QueueEntry &entry = sLoad.mEntries[sLoad.mCount++];
    FormatString(entry.mPath, sizeof(entry.mPath), "%s", path);
    entry.mCallback = callback;
    entry.mDigest = digest;
    entry.mIsNeeded = isNeeded;
    return true;
}

bool QueueLoadFile(const char *path, u8 *digest)
{
    return AddEntry(path, nullptr, digest, false);
}

bool QueueNeededFile(const char *path, u8 *digest)
{
    return AddEntry(path, nullptr, digest, true);
}

bool QueueLoadCallback(void (*callback)())
{
    return AddEntry("a callback", callback, nullptr, false);
}

void RequestLoadSet(const char *name, u32 group)
{
    CheckMainThread();
    if (sState == LoaderState::Loading)
    {
        ConsolePrint(u"%s can't be loaded: another load is still running", name);
        return;
    }
    OpenLoadSet(name, group, sLoad.mContext);
    SetLoadContext(sLoad.mContext);
    sLoad.mContext.mCancel = &sLoad.mCancel;
    sLoad.mIsTracked = sIsProgressTracked;
    sLoad.mCancel.Set(false);
    sLoad.mIsIncomplete.Set(false);
    sLoad.mIsRead.Set(false);
    sFractionRead = 0;
    sFaults = 0;
    sIsReadyToContinue = false;
    sState = LoaderState::Loading;
    if (sHasThread)
    {
        sWakeThread.SignalSemaphore();
    }
}

void SetReadyToContinue(bool isReady)
{
    sIsReadyToContinue = isReady;
}

bool IsLoading()
{
    return sState == LoaderState::Loading;
}

bool IsLoadIncomplete()
{
    return sLoad.mIsIncomplete.IsSet();
}

bool IsLoaderIdle()
{
    return sState == LoaderState::Idle || sState == LoaderState::Done;
}

/// Processes what the thread has handed over.
static void ServiceReading()
{
    if (!sHasThread && !sLoad.mIsRead.IsSet())
    {
        ReadQueue();
    }
    const bool isRead = sLoad.mIsRead.IsSet(); // asked first: afterwards nothing more is handed over
    if (sLoad.mCancel.IsSet())
    {
        DropHandedWork();
    }
    LoadContext context = sLoad.mContext;
    context.mCancel = nullptr;
    const LoadContextScope scope(context);
    if (!RunHandedWork(kWorkTime))
    {
        return;
    }
    if (isRead)
    {
        sState = LoaderState::Loaded;
        sShownProgress = 1;
    }
    else
    {
        SleepMicroseconds(kNapTime);
    }
}

void ServiceLoader()
{
    CheckMainThread();
    UpdateLoadingScreen();
    switch (sState)
    {
    case LoaderState::Loading:
        sShownProgress = sIsProgressTracked ? sFractionRead.load() : 0;
        ServiceReading();
        break;
    case LoaderState::Loaded:
        if (sIsReadyToContinue)
        {
            sState = StartClosingLoadingScreen() ? LoaderState::Closing : LoaderState::Done;
        }
        break;
    case LoaderState::Closing:
        if (!IsLoadingScreenClosing())
        {
            sState = LoaderState::Done;
        }
        break;
    case LoaderState::Idle:
    case LoaderState::Done:
        break;
    }
}

void FinishLoading()
{
    if (sState == LoaderState::Loading)
    {
        StopLoading();
    }
    sState = LoaderState::Idle;
    CloseLoadingScreen();
}

void AbortLoading()
{
    if (sState == LoaderState::Loading)
    {
        sLoad.mCancel.Set(true);
        DropHandedWork();
    }
}

void StopLoading()
{
    AbortLoading();
    while (sState == LoaderState::Loading)
    {
        ServiceReading();
    }
    FinishLoading();
}

void SetProgressTracking(bool isOn)
{
    sIsProgressTracked = isOn;
}

bool LoadChunkFileInGroup(const char *path, const char *set, u32 group)
{
    LoadContext context;
    OpenLoadSet(set, group, context);
    const LoadContextScope scope(context);
    return LoadChunkFile(path);
}
}
