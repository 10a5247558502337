#pragma once

#include "core/types.h"

namespace Kovra
{
struct FolderEntry
{
    const char *mName;
    bool mIsFolder;
};

/// The contents of a folder, without "." and "..", sorted by name without regard to letter case.
class FolderListing
{
public:
    FolderListing() = default;
    ~FolderListing();
    FolderListing(const FolderListing &) = delete;
    FolderListing &operator=(const FolderListing &) = delete;

    /// Returns false, and leaves the listing empty, if there is no such folder. For paths see files.h. Thread-safe.
    bool ReadFolder(const char *path);

    Span<const FolderEntry> GetEntries() const { return {mEntries, mCount}; }

    /// Returns the first entry whose name matches without regard to letter case, or null.
    const FolderEntry *FindEntry(const char *name) const;

private:
    void Clear();

    FolderEntry *mEntries = nullptr; // one block, followed by the names
    u32 mCount = 0;
};
}
