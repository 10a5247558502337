#include "saves/profile/cloud_file.h"

#include "core/cipher/byte_hash.h"
#include "core/cipher/cipher_keys.h"
#include "core/console/print.h"
#include "core/containers/dynamic_array.h"
#include "core/memory/aligned.h"
#include "core/streams/primitives.h"
#include "core/text/name_hash.h"
#include "core/threads/lock.h"
#include "core/threads/semaphore.h"
#include "core/threads/worker_queue.h"
#include "platform/files/files.h"
#include "platform/files/private_files.h"
#include "saves/users/local_user.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <new>
#include <utility>

namespace Kovra
{
static constexpr u32 kBlock = 8;
static constexpr u32 kChecksumSize = 2;
static constexpr u32 kLargestFile = 16 * 1024 * 1024;

static bool sWasSetAside;

static DynamicArray<NameHash> sUnsaved; // names of files whose last write failed; 0: a file that is written elsewhere
static bool sIsFailureTold;             // once: the player knows then, until he starts the program again

static bool WriteUserFile(const char *name, Span<const u8> data, bool isShared = false)
{
    char path[kLongestPath];
    return (isShared ? BuildSharedPath(name, path, sizeof path) : BuildUserPath(name, path, sizeof path)) &&
           WriteWholeFile(path, data.mData, data.mCount);
}

bool WriteCloudFile(const char *name, Span<const u8> payload)
{
    const u32 size = (payload.mCount + kChecksumSize) / kBlock * kBlock + kBlock;
    auto *data = static_cast<u8 *>(AllocHeap(size));
    if (!data)
    {
        return false;
    }
    memset(data, 0, size);
    if (payload.mCount != 0)
    {
        memcpy(data + kChecksumSize, payload.mData, payload.mCount);
    }
    const u16 checksum = PacketChecksum16(data + kChecksumSize, size - kChecksumSize, true);
    memcpy(data, &checksum, sizeof checksum);
    EncipherBlocks(data, size, GetCipherKey(CipherKeyUse::Content));
    const bool isWritten = WriteUserFile(name, {data, size});
    FreeHeap(data);
    return isWritten;
}

bool ReadCloudFile(const char *name, DynamicArray<u8> &outPayload)
{
    outPayload.TruncateArray(0);
    char path[kLongestPath];
    if (!BuildUserPath(name, path, sizeof path) || !PathExists(path))
    {
        return false;
    }
    u32 size = 0;
    char *data = ReadWholeFile(path, kLargestFile, size);
    bool isWhole = data && size >= kBlock && size % kBlock == 0;
    if (isWhole)
    {
        DecipherBlocks(data, size, GetCipherKey(CipherKeyUse::Content));
        u16 checksum;
        memcpy(&checksum, data, sizeof checksum);
        isWhole = checksum == PacketChecksum16(data + kChecksumSize, size - kChecksumSize, true) &&
                  outPayload.ReserveArray(size - kChecksumSize);
    }
    for (u32 i = kChecksumSize; isWhole && i < size; ++i)
    {
        outPayload.AppendToArray(u8(data[i]));
    }
    FreeHeap(data);
    if (!isWhole)
    {
        SetCloudFileAside(name);
    }
    return isWhole;
}

bool ReadOwnFile(const char *name, DynamicArray<u8> &outContent)
{
    if (!ReadCloudFile(name, outContent))
    {
        return false;
    }
    const u64 user = GetUserId();
    const bool isOwn = outContent.GetCount() >= sizeof user && memcmp(outContent.begin(), &user, sizeof user) == 0;
    isOwn ? void(outContent.RemoveArrayElements(0, sizeof user)) : SetCloudFileAside(name);
    return isOwn;
}

void WriteOwner(Stream &stream)
{
    const u64 owner = GetUserId();
    WriteStreamBytes(stream, sizeof owner, &owner);
}

bool HasCloudFile(const char *name)
{
    char path[kLongestPath];
    return BuildUserPath(name, path, sizeof path) && PathExists(path);
}

/// Returns the first free path. If all are taken, the last one is reused.
static void BuildAsidePath(const char *path, char (&aside)[kLongestPath])
{
    for (char number = '1'; number <= '9'; ++number)
    {
        std::snprintf(aside, sizeof aside, "%s.damaged%.1s", path, number == '1' ? "" : &number);
        if (!PathExists(aside))
        {
            break;
        }
    }
}

bool SetFileAside(const char *path)
{
    u64 size;
    const i32 file = OpenFileToRead(path, size);
    CloseFile(file);
    char aside[kLongestPath];
    BuildAsidePath(path, aside);
    if (file == kNoFile || !RenameFile(path, aside))
    {
        return false;
    }
    sWasSetAside = true;
    const char *name = std::strrchr(path, '/');
    ConsolePrint(u"%s is damaged, or belongs to another player. It was renamed to %s", name ? name + 1 : path, aside);
    return true;
}

void SetCloudFileAside(const char *name)
{
    char path[kLongestPath];
    if (BuildUserPath(name, path, sizeof path))
    {
        SetFileAside(path);
    }
}

bool WasFileSetAside()
{
    return std::exchange(sWasSetAside, false);
}

bool TakeSavingFailure()
{
    return !sUnsaved.IsEmpty() && !std::exchange(sIsFailureTold, true);
}

void NoteSavingFailure()
{
    sUnsaved.GrowAndAppend(0);
}

static void ForgetSavingFailure(NameHash file)
{
    sUnsaved.TruncateArray(static_cast<u32>(std::remove(sUnsaved.begin(), sUnsaved.end(), file) - sUnsaved.begin()));
}

// The thread

namespace
{
struct SaveJob
{
    char mName[64];
    u8 *mData;
    u32 mSize;
    void (*mOnSaved)(bool);
    Wrapping mWrapping;
    bool mIsSaved = false;
    SaveJob *mNextDone = nullptr;
};

WorkerQueue *sQueue;
ReentrantLock sDoneLock;
SaveJob *sDone; // the oldest first; by sDoneLock
}

static void DeleteJob(SaveJob *job)
{
    FreeHeap(job->mData);
    delete job;
}

static void RunJob(void *object, u64)
{
    auto *job = static_cast<SaveJob *>(object);
    const Span<const u8> data = {job->mData, job->mSize};
    job->mIsSaved = job->mWrapping == Wrapping::Cloud
                        ? WriteCloudFile(job->mName, data)
                        : WriteUserFile(job->mName, data, job->mWrapping == Wrapping::Shared);
    const ScopedLock scope(sDoneLock);
    SaveJob **end = &sDone;
    while (*end)
    {
        end = &(*end)->mNextDone;
    }
    *end = job;
}

void StartSavingThread()
{
    sUnsaved.ClearBuffer();
    sIsFailureTold = false;
    sQueue = new (std::nothrow) WorkerQueue(64, 1, StackClass::Small, "Saving");
}

void WaitForSavedFiles()
{
    if (sQueue)
    {
        // The last job tells that all before it are done.
        Semaphore finished(0, 1);
        sQueue->PostWorkerJob(
            [](void *semaphore, u64) { static_cast<Semaphore *>(semaphore)->SignalSemaphore(); }, &finished, 0);
        finished.WaitSemaphore();
    }
}

void StopSavingThread()
{
    WaitForSavedFiles();
    delete sQueue;
    sQueue = nullptr;
    ReportSavedFiles();
    sUnsaved.ClearBuffer();
    sWasSetAside = false; // here, because the player's key is read before the thread starts
}

bool SaveCloudFile(const char *name, Span<const u8> payload, void (*onSaved)(bool isSaved), Wrapping wrapping)
{
    auto *job = new (std::nothrow)
        SaveJob{{}, static_cast<u8 *>(AllocHeap(payload.mCount + 1)), payload.mCount, onSaved, wrapping};
    if (!job || !job->mData || !sQueue)
    {
        if (job)
        {
            DeleteJob(job);
        }
        return false;
    }
    strncpy(job->mName, name, sizeof job->mName - 1);
    if (payload.mCount != 0)
    {
        memcpy(job->mData, payload.mData, payload.mCount);
    }
    ForgetSavingFailure(HashName(name)); // it may fit on the disk now
    sQueue->PostWorkerJob(RunJob, job, 0);
    return true;
}

void ReportSavedFiles()
{
    SaveJob *done;
    {
        const ScopedLock scope(sDoneLock);
        done = sDone;
        sDone = nullptr;
    }
    while (done)
    {
        SaveJob *next = done->mNextDone;
        const NameHash file = HashName(done->mName);
        ForgetSavingFailure(file);
        if (!done->mIsSaved)
        {
            sUnsaved.GrowAndAppend(file);
        }
        if (done->mOnSaved)
        {
            done->mOnSaved(done->mIsSaved);
        }
        DeleteJob(done);
        done = next;
    }
}
}
