#pragma once

// Functions for paths, with '/' or '\' as separator. Any thread.

#include "core/types.h"

namespace Kovra
{
struct FilePathParts
{
    Span<const char> mFolder; // without the last separator
    Span<const char> mName;
    Span<const char> mExtension; // without its dot
};

/// "envs\A\b.c.pc" has the folder "envs\A", the name "b.c" and the extension "pc". Returns false if the path is empty.
bool SplitFilePath(const char *path, FilePathParts &outParts);

/// Writes "envs\<folder>\<name>.pc". Returns false, and an empty path, if it doesn't fit.
[[nodiscard]] bool BuildLevelPath(const char *folder, const char *name, char *path, u32 size);

/// Returns the hash of the file name without folder and extension, which identifies a level.
NameHash LevelPathNameHash(const char *path);

/// Replaces the extension; the new one begins with its dot. Returns false, and an empty path, if it doesn't fit.
[[nodiscard]] bool ReplaceFileExtension(const char *path, const char *extension, char *destination, u32 size);
}
