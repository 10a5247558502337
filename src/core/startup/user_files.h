#pragma once

// The player's files: settings, profile, saved games. They are in the user's data folder, or, while the benchmark runs,
// in a separate folder among the user's documents.

#include "core/types.h"

namespace Kovra
{
/// Main thread, while no other thread uses these files.
void UseBenchmarkFolder(bool isBenchmark);
bool IsBenchmarkFolderUsed();

/// Returns false and an empty path if it doesn't fit: a cut path would name another file.
[[nodiscard]] bool BuildSettingsPath(const char *relativePath, char *path, u32 size);

/// Creates or replaces the file, completely or not at all.
[[nodiscard]] bool WriteSaveFile(u32 size, const void *data, const char *relativePath);

/// Returns true if the file no longer exists, even if there was none.
[[nodiscard]] bool DeleteSaveFile(const char *relativePath);
}
