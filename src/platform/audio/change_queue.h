#pragma once

// Private to this folder.

#include "core/types.h"

#include <atomic>
#include <new>
#include <type_traits>

namespace Kovra
{
/// Passes small functions from one writer to one reader, which runs them in order. Neither takes locks or allocates. A
/// position in the queue is the number of bytes that went through it before.
class ChangeQueue
{
public:
    static constexpr u32 kLargestChange = 512; // bytes, with its data

    // For the writer

    /// True if one more change fits.
    bool HasRoom() const { return mWritten - GetPlaceRun() <= kSize - 2 * kLargestChange; }

    /// Copies a function and the data that it is called with. Check HasRoom first.
    template <class Change>
    void Append(const Change &change, const void *data, u32 dataSize)
    {
        static_assert(std::is_trivially_copyable_v<Change> && alignof(Change) <= alignof(Header));
        const auto run = [](const u8 *body) { (*reinterpret_cast<const Change *>(body))(body + sizeof(Change)); };
        u8 *body = AppendRecord(run, sizeof(Change) + dataSize);
        new (body) Change(change);
        if (dataSize)
        {
            __builtin_memcpy(body + sizeof(Change), data, dataSize);
        }
    }

    /// Makes all appended changes visible to the reader.
    void Publish() { mPublished.store(mWritten, std::memory_order_release); }

    u64 GetPlaceWritten() const { return mWritten; }
    u64 GetPlaceRun() const { return mRun.load(std::memory_order_acquire); }

    // For the reader

    void RunChanges();

private:
    static constexpr u32 kSize = 1 << 20; // enough for about 20 frames that set everything of 128 voices

    struct alignas(16) Header
    {
        void (*mRun)(const u8 *body); // null: only fills the end of the ring
        u32 mSize;                    // including the header
    };

    u8 *AppendRecord(void (*run)(const u8 *body), u32 bodySize);

    // On separate cache lines, since two threads write them.
    alignas(64) u64 mWritten = 0;
    std::atomic<u64> mPublished = 0;
    alignas(64) std::atomic<u64> mRun = 0;
    alignas(64) u8 mRing[kSize] = {};
};
}
