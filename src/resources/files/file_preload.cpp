#include "resources/files/file_preload.h"

#include "core/memory/aligned.h"
#include "core/threads/named_thread.h"
#include "platform/files/files.h"

#include <algorithm>

namespace Kovra
{
constexpr u32 kPieceSize = 64 * 1024;

void FilePreload::Stop()
{
    if (IsStarted())
    {
        mIsCancelled.Set(true);
        mEnded.WaitSemaphore();
        FreeHeap(mData);
        mData = nullptr;
    }
}

bool FilePreload::Start(i32 file, u32 size)
{
    mFile = file;
    mSize = size;
    mData = static_cast<u8 *>(AllocHeap(size));
    if (mData && !CreateThreadNamed("FilePreload", RunThread, this, StackClass::Small))
    {
        FreeHeap(mData);
        mData = nullptr;
    }
    return IsStarted();
}

void FilePreload::RunThread(void *argument)
{
    FilePreload &preload = *static_cast<FilePreload *>(argument);
    u32 done = 0;
    while (done < preload.mSize && !preload.mIsCancelled.IsSet())
    {
        const u32 size = std::min(preload.mSize - done, kPieceSize);
        if (!ReadFileAt(preload.mFile, done, preload.mData + done, size))
        {
            break;
        }
        done += size;
    }
    preload.mIsWhole.Set(done == preload.mSize);
    preload.mEnded.SignalSemaphore();
}
}
