#pragma once

// The system's files. Paths are the program's own: '\' and '/' both separate folders, and letter case is ignored.
// Relative paths start at the working folder.
//
// Thread-safe.

#include "core/types.h"

namespace Kovra
{
inline constexpr u32 kLongestPath = 1024; // with the terminator

/// Converts a path to the system's spelling: prefers an exact name, else takes the first one that differs only in
/// letter case. Parts that don't exist keep their spelling. Returns false if the path doesn't exist, and also, with an
/// empty result, if it doesn't fit.
bool ResolvePath(const char *path, char *result, u32 size);

/// Opens an existing file for reading at any position. Returns kNoFile if there is none or if it is a folder.
inline constexpr i32 kNoFile = -1;
[[nodiscard]] i32 OpenFileToRead(const char *path, u64 &outSize);

/// Returns false if fewer than `size` bytes could be read.
[[nodiscard]] bool ReadFileAt(i32 file, u64 position, void *destination, u32 size);

/// Accepts kNoFile.
void CloseFile(i32 file);

/// Returns the whole file in a heap block, followed by a zero. Returns null if there is none or if it has more than
/// `limit` bytes.
[[nodiscard]] char *ReadWholeFile(const char *path, u32 limit, u32 &outSize);

/// Creates or replaces a file, and creates the folders above it. Atomic: even after a full disk or a crash, either the
/// old or the new file exists, complete.
[[nodiscard]] bool WriteWholeFile(const char *path, const void *data, u32 size);

/// Also returns true for a folder.
bool PathExists(const char *path);

/// Returns false if there is no such file.
bool DeleteFile(const char *path);

/// Also creates the folders above it. Returns true if the folder exists afterwards.
bool CreateFolder(const char *path);
}
