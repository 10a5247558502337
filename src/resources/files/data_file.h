#pragma once

// The game's data files: levels, models, sounds, texts. At most 12 are open at a time, each identified by a handle.
//
// Compressed and uncompressed files are read the same way (compressed.h): positions and sizes refer to the uncompressed
// content. If content packs are in use (content_packs.h), a pack's file may replace the requested one.
//
// Any thread may open and close files, but an open file belongs to one thread at a time. Most code should use a Stream
// instead: data_stream.h.

#include "core/types.h"

namespace Kovra
{
inline constexpr i32 kNoDataFile = -1;

/// Returns kNoDataFile if the file is missing, empty or damaged, or if too many are open. wantsDigest: computes an MD5
/// digest of everything read and skipped.
[[nodiscard]] i32 OpenDataFile(const char *path, bool wantsDigest = false);

/// Accepts kNoDataFile. digest: receives the 16-byte digest if the file was opened with one, otherwise null.
void CloseDataFile(i32 handle, u8 *digest = nullptr);

/// Reads all bytes or returns false. Also returns false for 0 bytes.
[[nodiscard]] bool ReadDataFile(i32 handle, void *destination, u32 length);

bool SkipDataFile(i32 handle, u32 length);

/// Moves to any position in the file. Compressed files and files with a digest are read again up to there, and the
/// digest includes the bytes that are read twice.
[[nodiscard]] bool SeekDataFile(i32 handle, u32 position);

/// Reads the rest of a line of text, without the line break. Returns the number of characters stored, which is less
/// than `capacity`.
u32 ReadDataFileLine(i32 handle, char *destination, u32 capacity);

/// Reads a string that is zero-terminated and padded to whole words. Valid until the calling thread reads the next one.
/// Returns null for the marker of a missing string. Keeps at most 511 characters, but reads the whole string. outWords:
/// receives the number of words it takes in the file.
const char *ReadDataFileString(i32 handle, u32 *outCharacters = nullptr, u32 *outWords = nullptr);

/// Reads the whole file into memory on another thread, for readers that must not wait for the disk. Reads and seeks
/// fail until it is complete. Call right after OpenDataFile.
[[nodiscard]] bool StartThreadedFileRead(i32 handle);

u32 GetDataFilePosition(i32 handle);

/// Returns 0 for kNoDataFile.
u32 GetDataFileSize(i32 handle);

/// Returns the path passed to OpenDataFile, cut to 255 characters. The handle may contain a load group in its highest
/// byte.
const char *GetDataFilePath(i32 handle);

/// Also returns true for a folder.
bool FileExists(const char *path);

/// Start-up step. Files can be opened without it, but only with the default cipher keys.
void InitDataFiles();

/// Shut-down step. Closes all files that are still open.
void CloseAllDataFiles();
}
