#pragma once

// Pieces of paths, with '/' or '\' between folders. Any thread.

#include "core/types.h"

namespace Kovra
{
struct FilePathParts
{
    Span<const char> mFolder; // without the last separator
    Span<const char> mName;
    Span<const char> mExtension; // without its dot
};

/// "envs\A\b.c.pc" has the folder "envs\A", the name "b.c" and the extension "pc". False for an empty path.
bool SplitFilePath(const char *path, FilePathParts &outParts);

/// "envs\<folder>\<name>.pc". False, and an empty path, when it doesn't fit.
[[nodiscard]] bool BuildLevelPath(const char *folder, const char *name, char *path, u32 size);

/// Of the name alone. Levels are known by it.
NameHash LevelPathNameHash(const char *path);

/// The file beside it that has another extension, which begins with its dot. False, and an empty path, when it doesn't
/// fit.
[[nodiscard]] bool ReplaceFileExtension(const char *path, const char *extension, char *destination, u32 size);
}
