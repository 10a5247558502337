#pragma once

// The system's files. Paths are the program's own: '\' and '/' both separate folders, and letter case doesn't count.
// A relative path starts at the working folder.
//
// Any thread.

#include "core/types.h"

namespace Kovra
{
inline constexpr u32 kLongestPath = 1024; // with the zero

/// Spells a path as the system knows it: an exact name first, else the first one that differs in letter case only.
/// What doesn't exist keeps its spelling. False when the path doesn't exist, and also, with an empty result, when it
/// doesn't fit.
bool ResolvePath(const char *path, char *result, u32 size);

/// An existing file, to read at any place. kNoFile when there is none, or when it is a folder.
inline constexpr i32 kNoFile = -1;
[[nodiscard]] i32 OpenFileToRead(const char *path, u64 &outSize);

/// False when not all of it could be read.
[[nodiscard]] bool ReadFileAt(i32 file, u64 position, void *destination, u32 size);

/// kNoFile is fine.
void CloseFile(i32 file);

/// The whole file in a heap block, with a zero behind it. Null when there is none or when it has more than `limit`
/// bytes.
[[nodiscard]] char *ReadWholeFile(const char *path, u32 limit, u32 &outSize);

/// Makes or replaces a file and the folders that lead to it. Whatever happens, be it a full disk or the end of the
/// program, the old file or the new one is there, whole.
[[nodiscard]] bool WriteWholeFile(const char *path, const void *data, u32 size);

/// Also true for a folder.
bool PathExists(const char *path);

/// False when there is none.
bool DeleteFile(const char *path);

/// With the folders above it. True when it is there, also from before.
bool CreateFolder(const char *path);
}
