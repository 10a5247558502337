#pragma once

#include "core/threads/flag.h"
#include "core/threads/semaphore.h"

namespace Kovra
{
/// Reads a whole file into memory on a thread of its own.
class FilePreload
{
public:
    FilePreload() = default;
    ~FilePreload() { Stop(); }
    FilePreload(const FilePreload &) = delete;
    FilePreload &operator=(const FilePreload &) = delete;

    /// Once. `file` must stay open until Stop. False when there is no memory or no thread; nothing has
    /// happened then.
    [[nodiscard]] bool Start(i32 file, u32 size);

    /// Waits for the thread, which gives up, and frees the data.
    void Stop();

    bool IsStarted() const { return mData; }

    /// Never, when a part of the file can't be read.
    bool IsWhole() const { return mIsWhole.IsSet(); }

    /// When it is whole.
    const u8 *GetData() const { return mData; }

private:
    static void RunThread(void *preload);

    i32 mFile = 0;
    u32 mSize = 0;
    u8 *mData = nullptr;
    Flag mIsCancelled;
    Flag mIsWhole;
    Semaphore mEnded{0, 1}; // the thread's last word
};
}
