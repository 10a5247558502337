#pragma once

// Files that belong to the player: settings, profile, saved games. They lie in the user's data folder, and while the
// benchmark runs in a folder of its own among his documents.

#include "core/types.h"

namespace Kovra
{
/// Main thread, while no other one touches these files.
void UseBenchmarkFolder(bool isBenchmark);
bool IsBenchmarkFolderUsed();

/// False, and an empty path, when it doesn't fit: a cut path would name another file.
[[nodiscard]] bool BuildSettingsPath(const char *relativePath, char *path, u32 size);

/// Makes or replaces the file, whole or not at all.
[[nodiscard]] bool WriteSaveFile(u32 size, const void *data, const char *relativePath);

/// True when the file is gone, also when there was none.
[[nodiscard]] bool DeleteSaveFile(const char *relativePath);
}
