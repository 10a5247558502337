#include "platform/files/folder_listing.h"

#include "core/memory/aligned.h"
#include "platform/files/files.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include <dirent.h>
#include <strings.h>
#include <sys/stat.h>

namespace Kovra
{
static bool IsFolder(DIR *parent, const dirent &entry)
{
    if (entry.d_type != DT_UNKNOWN && entry.d_type != DT_LNK)
    {
        return entry.d_type == DT_DIR;
    }
    struct stat status;
    return fstatat(dirfd(parent), entry.d_name, &status, 0) == 0 && S_ISDIR(status.st_mode);
}

FolderListing::~FolderListing()
{
    Clear();
}

void FolderListing::Clear()
{
    FreeHeap(mEntries);
    mEntries = nullptr;
    mCount = 0;
}

bool FolderListing::ReadFolder(const char *path)
{
    Clear();
    char folder[kLongestPath];
    DIR *directory = ResolvePath(path, folder, sizeof(folder)) ? opendir(folder) : nullptr;
    if (!directory)
    {
        return false;
    }
    std::vector<std::pair<std::string, bool>> found;
    size_t size = 0;
    while (const dirent *entry = readdir(directory))
    {
        if (std::strcmp(entry->d_name, ".") != 0 && std::strcmp(entry->d_name, "..") != 0)
        {
            found.emplace_back(entry->d_name, IsFolder(directory, *entry));
            size += sizeof(FolderEntry) + found.back().first.size() + 1;
        }
    }
    closedir(directory);

    std::sort(found.begin(),
              found.end(),
              [](const auto &a, const auto &b)
              {
                  const int order = strcasecmp(a.first.c_str(), b.first.c_str());
                  return order != 0 ? order < 0 : a.first < b.first;
              });

    mEntries = static_cast<FolderEntry *>(AllocHeap(size));
    if (!mEntries)
    {
        return false;
    }
    char *name = reinterpret_cast<char *>(mEntries + found.size());
    for (const auto &[text, isFolder] : found)
    {
        mEntries[mCount++] = {name, isFolder};
        std::memcpy(name, text.c_str(), text.size() + 1);
        name += text.size() + 1;
    }
    return true;
}

const FolderEntry *FolderListing::FindEntry(const char *name) const
{
    const FolderEntry *const begin = mEntries;
    const FolderEntry *const end = mEntries + mCount;
    const FolderEntry *entry = std::lower_bound(
        begin, end, name, [](const FolderEntry &a, const char *b) { return strcasecmp(a.mName, b) < 0; });
    return entry != end && strcasecmp(entry->mName, name) == 0 ? entry : nullptr;
}
}
