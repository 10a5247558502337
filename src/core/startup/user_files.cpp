/*
 * Turns relative paths into full ones below the user folder that sIsBenchmark selects, and writes
 * or deletes files there. Both operations go through BuildSettingsPath and fail with it, so the
 * flag redirects them together.
 */
#include "core/startup/user_files.h"

#include "platform/files/files.h"
#include "platform/files/user_folders.h"

#include <cstdio>

namespace Kovra
{
static bool sIsBenchmark = false;

void UseBenchmarkFolder(bool isBenchmark)
{
    sIsBenchmark = isBenchmark;
}

bool IsBenchmarkFolderUsed()
{
    return sIsBenchmark;
}

bool BuildSettingsPath(const char *relativePath, char *path, u32 size)
{
    char folder[kLongestPath];
    const char *subfolder = sIsBenchmark ? "/CorvaneV2_Benchmark" : "";
    const int length = GetUserFolder(sIsBenchmark ? UserFolder::Documents : UserFolder::Data, folder, sizeof(folder))
                           ? std::snprintf(path, size, "%s%s/%s", folder, subfolder, relativePath)
                           : -1;
    // snprintf returns the length without the zero, so a length equal to size is already a cut
    // path.
    const bool fits = length >= 0 && static_cast<u32>(length) < size;
    if (!fits && size > 0)
    {
        *path = '\0';
    }
    return fits;
}

bool WriteSaveFile(u32 size, const void *data, const char *relativePath)
{
    char path[kLongestPath];
    return BuildSettingsPath(relativePath, path, sizeof(path)) && WriteWholeFile(path, data, size);
}

bool DeleteSaveFile(const char *relativePath)
{
    char path[kLongestPath];
    // PathExists is asked only after a failed delete, to tell a missing file from one that
    // remains.
    return relativePath && BuildSettingsPath(relativePath, path, sizeof(path)) &&
           (DeleteFile(path) || !PathExists(path));
}
}
