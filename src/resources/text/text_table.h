#pragma once

#include "core/containers/dynamic_array.h"
#include "resources/stores/load_set_store.h"

namespace Kovra
{
class Stream;

/// The texts of one category, stored in one block.
class TextTable
{
public:
    TextTable() = default;
    ~TextTable() { FreeHeap(mBlock); }
    TextTable(const TextTable &) = delete;
    TextTable &operator=(const TextTable &) = delete;

    /// size: bytes of all texts with their terminating zeros. Fails the stream if a text doesn't fit; the texts before
    /// it stay.
    void Read(Stream &stream, u32 count, u32 size);

    /// Returns the last text with this key, or null if there is none.
    const char16_t *Find(NameHash key) const;

private:
    struct Entry
    {
        NameHash mKey;
        u32 mNext; // next entry in the bucket
        const char16_t *mText;
    };

    bool Reserve(u32 count, u32 length);

    char16_t *mBlock = nullptr;
    DynamicArray<Entry> mEntries;
    DynamicArray<u32> mBuckets; // latest entry of each bucket
};

/// All text tables, by category.
LoadSetStore<TextTable> &GetTextStore();
}
