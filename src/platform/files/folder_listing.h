#pragma once

#include "core/types.h"

namespace Kovra
{
struct FolderEntry
{
    const char *mName;
    bool mIsFolder;
};

/// What stands in a folder, without "." and "..", in the order of names without regard to letter case.
class FolderListing
{
public:
    FolderListing() = default;
    ~FolderListing();
    FolderListing(const FolderListing &) = delete;
    FolderListing &operator=(const FolderListing &) = delete;

    /// False, and empty, when there is no such folder. See files.h for paths. Any thread.
    bool ReadFolder(const char *path);

    Span<const FolderEntry> GetEntries() const { return {mEntries, mCount}; }

    /// The first entry whose name differs in letter case only, null for none.
    const FolderEntry *FindEntry(const char *name) const;

private:
    void Clear();

    FolderEntry *mEntries = nullptr; // one block with the names behind it
    u32 mCount = 0;
};
}
