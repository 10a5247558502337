// Data names its files in mixed letter case ("envs\", "Envs/", "ENVS\" for one folder), but the file system tells them
// apart. Folders whose names had to be corrected are kept in memory: a level asks for hundreds of files, and also for
// many that don't exist.

#include "core/threads/lock.h"
#include "platform/files/files.h"
#include "platform/files/folder_listing.h"

#include <cstring>
#include <ctime>
#include <string>
#include <unordered_map>

#include <sys/stat.h>
#include <unistd.h>

namespace Kovra
{
namespace
{
struct KnownFolder
{
    FolderListing mListing;
    struct stat mStatus = {};
    bool mSettled = false;
};

ReentrantLock sLock;

std::unordered_map<std::string, KnownFolder> &GetKnownFolders()
{
    static std::unordered_map<std::string, KnownFolder> sFolders;
    return sFolders;
}
}

// A folder's time changes with its entries, but only in steps of some milliseconds: a listing that is as young as the
// last change may have missed the next one.
static bool HasSettled(const struct stat &status)
{
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    const i64 seconds = static_cast<i64>(now.tv_sec) - status.st_mtim.tv_sec;
    return seconds > 1 || seconds < 0;
}

static bool IsUnchanged(const struct stat &a, const struct stat &b)
{
    return a.st_dev == b.st_dev && a.st_ino == b.st_ino && a.st_mtim.tv_sec == b.st_mtim.tv_sec &&
           a.st_mtim.tv_nsec == b.st_mtim.tv_nsec;
}

/// Gives a name the letter case of its entry in the folder. Returns false if there is none.
static bool CorrectName(const char *folder, char *name)
{
    struct stat status;
    if (stat(folder, &status) != 0)
    {
        return false;
    }
    const ScopedLock lock(sLock);
    KnownFolder &known = GetKnownFolders()[folder];
    if (!known.mSettled || !IsUnchanged(known.mStatus, status))
    {
        known.mStatus = status;
        known.mSettled = HasSettled(status);
        if (!known.mListing.ReadFolder(folder))
        {
            known.mSettled = false;
            return false;
        }
    }
    const FolderEntry *entry = known.mListing.FindEntry(name);
    if (entry)
    {
        std::memcpy(name, entry->mName, std::strlen(name));
    }
    return entry;
}

static bool Exists(const char *path)
{
    return access(path, F_OK) == 0;
}

/// Corrects the letter case of `name`, the last part of the path.
static bool ResolveName(char *path, char *name)
{
    if (*name == '\0' || Exists(path))
    {
        return true;
    }
    if (name == path)
    {
        return CorrectName(".", name);
    }
    if (name == path + 1)
    {
        return CorrectName("/", name);
    }
    name[-1] = '\0';
    const bool found = CorrectName(path, name);
    name[-1] = '/';
    return found;
}

bool ResolvePath(const char *path, char *result, u32 size)
{
    const size_t length = std::strlen(path);
    if (length >= size)
    {
        if (size > 0)
        {
            *result = '\0';
        }
        return false;
    }
    for (size_t index = 0; index <= length; ++index)
    {
        result[index] = path[index] == '\\' ? '/' : path[index];
    }
    if (Exists(result))
    {
        return true;
    }
    for (char *name = result;; ++name)
    {
        char *end = std::strchr(name, '/');
        if (!end)
        {
            return length > 0 && ResolveName(result, name);
        }
        *end = '\0';
        const bool found = ResolveName(result, name);
        *end = '/';
        if (!found)
        {
            return false;
        }
        name = end;
    }
}
}
