/*
 * Locks, creates and renames files by paths that go through ResolvePath first; locking and
 * creating share one way of opening, which makes a missing file and refuses a symbolic link as the
 * last part.
 */
#include "platform/files/private_files.h"

#include "platform/files/files.h"

#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace Kovra
{
static constexpr mode_t kOnlyForUser = 0600;

static i32 OpenPrivately(const char *path)
{
    char resolved[kLongestPath];
    ResolvePath(path, resolved, sizeof(resolved));
    return *resolved ? open(resolved, O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, kOnlyForUser) : kNoFile;
}

LockResult LockFile(const char *path, i32 &outFile)
{
    outFile = OpenPrivately(path);
    if (outFile == kNoFile)
    {
        return LockResult::Impossible;
    }
    if (flock(outFile, LOCK_EX | LOCK_NB) == 0)
    {
        return LockResult::Locked;
    }
    // Must be read before CloseFile, which may change errno.
    const bool isHeld = errno == EWOULDBLOCK;
    CloseFile(outFile);
    outFile = kNoFile;
    return isHeld ? LockResult::HeldByOther : LockResult::Impossible;
}

bool MakePrivateFile(const char *path)
{
    const i32 file = OpenPrivately(path);
    // The mode given to open counts only for a new file, so an existing one gets it here.
    const bool isPrivate = file != kNoFile && fchmod(file, kOnlyForUser) == 0;
    CloseFile(file);
    return isPrivate;
}

bool RenameFile(const char *path, const char *newPath)
{
    char from[kLongestPath];
    char to[kLongestPath];
    const bool exists = ResolvePath(path, from, sizeof(from));
    // The new name may not exist yet, so only an empty result stops the renaming.
    ResolvePath(newPath, to, sizeof(to));
    return exists && *to && rename(from, to) == 0;
}
}
