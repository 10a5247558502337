#pragma once

#include "core/threads/flag.h"
#include "core/threads/semaphore.h"

namespace Kovra
{
/// Reads a whole file into memory on its own thread.
class FilePreload
{
public:
    FilePreload() = default;
    ~FilePreload() { Stop(); }
    FilePreload(const FilePreload &) = delete;
    FilePreload &operator=(const FilePreload &) = delete;

    /// May be called once. `file` must stay open until Stop. Returns false, without side effects, if out of memory or
    /// if no thread can be started.
    [[nodiscard]] bool Start(i32 file, u32 size);

    /// Cancels the thread, waits for it and frees the data.
    void Stop();

    bool IsStarted() const { return mData; }

    /// Whether the whole file was read. Stays false if a part of it can't be read.
    bool IsWhole() const { return mIsWhole.IsSet(); }

    /// Valid once IsWhole returns true.
    const u8 *GetData() const { return mData; }

private:
    static void RunThread(void *preload);

    i32 mFile = 0;
    u32 mSize = 0;
    u8 *mData = nullptr;
    Flag mIsCancelled;
    Flag mIsWhole;
    Semaphore mEnded{0, 1}; // signalled when the thread ends
};
}
