#include "platform/files/files.h"

#include "core/memory/aligned.h"

#include <cerrno>
#include <climits>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace Kovra
{
i32 OpenFileToRead(const char *path, u64 &outSize)
{
    char resolved[kLongestPath];
    if (!ResolvePath(path, resolved, sizeof(resolved)))
    {
        return kNoFile;
    }
    const i32 file = open(resolved, O_RDONLY | O_CLOEXEC);
    struct stat status;
    if (file == kNoFile || fstat(file, &status) != 0 || !S_ISREG(status.st_mode))
    {
        CloseFile(file);
        return kNoFile;
    }
    outSize = static_cast<u64>(status.st_size);
    posix_fadvise(file, 0, 0, POSIX_FADV_SEQUENTIAL);
    return file;
}

bool ReadFileAt(i32 file, u64 position, void *destination, u32 size)
{
    u8 *next = static_cast<u8 *>(destination);
    while (size > 0)
    {
        const ssize_t count = pread(file, next, size, static_cast<off_t>(position));
        if (count < 0 && errno == EINTR)
        {
            continue;
        }
        if (count <= 0)
        {
            return false;
        }
        next += count;
        position += static_cast<u64>(count);
        size -= static_cast<u32>(count);
    }
    return true;
}

void CloseFile(i32 file)
{
    if (file != kNoFile)
    {
        close(file);
    }
}

char *ReadWholeFile(const char *path, u32 limit, u32 &outSize)
{
    u64 size;
    const i32 file = OpenFileToRead(path, size);
    if (file == kNoFile)
    {
        return nullptr;
    }
    char *data = size <= limit ? static_cast<char *>(AllocHeap(size + 1)) : nullptr;
    if (data && !ReadFileAt(file, 0, data, static_cast<u32>(size)))
    {
        FreeHeap(data);
        data = nullptr;
    }
    if (data)
    {
        data[size] = '\0';
        outSize = static_cast<u32>(size);
    }
    CloseFile(file);
    return data;
}

/// Creates all missing folders of a resolved path.
static bool MakeFolders(char *path)
{
    for (char *end = path + 1;; ++end)
    {
        const char separator = *end;
        if (separator == '/' || separator == '\0')
        {
            *end = '\0';
            const bool made = mkdir(path, 0777) == 0 || errno == EEXIST;
            *end = separator;
            if (!made)
            {
                return false;
            }
        }
        if (separator == '\0')
        {
            struct stat status;
            return stat(path, &status) == 0 && S_ISDIR(status.st_mode);
        }
    }
}

bool CreateFolder(const char *path)
{
    char resolved[kLongestPath];
    ResolvePath(path, resolved, sizeof(resolved));
    return *resolved != '\0' && MakeFolders(resolved);
}

/// Opens a draft and locks it. Takes over one that an ended program has left. If another writer has renamed it
/// meanwhile, it is that writer's file, and a new draft is created.
static i32 OpenDraft(const char *path)
{
    for (;;)
    {
        const i32 file = open(path, O_WRONLY | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0666);
        if (file == kNoFile)
        {
            return kNoFile;
        }
        while (flock(file, LOCK_EX) != 0 && errno == EINTR)
        {
        }
        struct stat opened;
        struct stat named;
        if (fstat(file, &opened) == 0 && stat(path, &named) == 0 && opened.st_ino == named.st_ino)
        {
            return file;
        }
        close(file);
    }
}

static bool WriteAll(i32 file, const void *data, u32 size)
{
    const u8 *next = static_cast<const u8 *>(data);
    while (size > 0)
    {
        const ssize_t count = write(file, next, size);
        if (count < 0 && errno != EINTR)
        {
            return false;
        }
        if (count > 0)
        {
            next += count;
            size -= static_cast<u32>(count);
        }
    }
    return true;
}

static void FlushFolder(const char *path)
{
    const i32 folder = open(path, O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder != kNoFile)
    {
        fsync(folder);
        close(folder);
    }
}

/// Follows links to the file that is to be replaced, and finds its folder. Returns false if it may not be written.
static bool FindTarget(const char *path, char (&target)[PATH_MAX], char (&folder)[PATH_MAX])
{
    char resolved[kLongestPath];
    const bool exists = ResolvePath(path, resolved, sizeof(resolved));
    if (exists ? access(resolved, W_OK) != 0 || !realpath(resolved, target) : *resolved == '\0')
    {
        return false;
    }
    if (!exists)
    {
        std::strcpy(target, resolved);
    }
    const char *separator = std::strrchr(target, '/');
    if (separator)
    {
        const size_t length = separator == target ? 1 : static_cast<size_t>(separator - target);
        std::memcpy(folder, target, length);
        folder[length] = '\0';
    }
    else
    {
        std::strcpy(folder, ".");
    }
    return exists || MakeFolders(folder);
}

// The new content goes to a draft beside the file, and reaches the disk before the draft takes the file's name.
bool WriteWholeFile(const char *path, const void *data, u32 size)
{
    char target[PATH_MAX];
    char folder[PATH_MAX];
    char draft[PATH_MAX + 8];
    if (!FindTarget(path, target, folder))
    {
        return false;
    }
    std::snprintf(draft, sizeof(draft), "%s.draft", target);
    const i32 file = OpenDraft(draft);
    if (file == kNoFile)
    {
        return false;
    }
    struct stat old;
    if (stat(target, &old) == 0)
    {
        (void)!fchmod(file, old.st_mode & 0777);
    }
    const bool written =
        ftruncate(file, 0) == 0 && WriteAll(file, data, size) && fsync(file) == 0 && rename(draft, target) == 0;
    if (written)
    {
        FlushFolder(folder);
    }
    else
    {
        unlink(draft);
    }
    close(file);
    return written;
}

bool PathExists(const char *path)
{
    char resolved[kLongestPath];
    return ResolvePath(path, resolved, sizeof(resolved));
}

bool DeleteFile(const char *path)
{
    char resolved[kLongestPath];
    return ResolvePath(path, resolved, sizeof(resolved)) && unlink(resolved) == 0;
}
}
