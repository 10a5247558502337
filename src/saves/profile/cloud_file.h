#pragma once

// The player's saved files, in the local user's folder (saves/users/local_user.h). Each is a payload with a checksum,
// padded and encrypted:
//
//     u16 checksum   of all that follows
//     payload
//     1 to 8 zeros   to make the whole a multiple of 8 bytes
//
// The payload's length isn't stored: its own format must tell.

#include "core/types.h"

namespace Kovra
{
template <class T>
class DynamicArray;
class Stream;

/// Writes the file before returning, completely or not at all. Thread-safe.
[[nodiscard]] bool WriteCloudFile(const char *name, Span<const u8> payload);

/// Reads the payload and the zeros behind it. Returns false and an empty array if there is no such file or it is
/// damaged; a damaged file is set aside. Main thread.
[[nodiscard]] bool ReadCloudFile(const char *name, DynamicArray<u8> &outPayload);

/// Reads a file that begins with its owner's id and returns the rest. Sets another player's file aside, too. Main
/// thread.
[[nodiscard]] bool ReadOwnFile(const char *name, DynamicArray<u8> &outContent);
/// Writes the owner's id, which begins such a file.
void WriteOwner(Stream &stream);

bool HasCloudFile(const char *name);

/// Renames a file that is damaged or belongs to another player to "NAME.damaged", later ones to "NAME.damaged2" and so
/// on. Main thread.
void SetCloudFileAside(const char *name);
/// Does the same to any file, by its path. Returns false if it can't be renamed, or if this user of the computer may
/// not even read it: to its owner it isn't damaged.
bool SetFileAside(const char *path);
/// True if a file was set aside since the last call. Main thread.
bool WasFileSetAside();
/// Key of the text that tells the player about it.
inline constexpr char kDamagedFiles[] = "Notice.DamagedFiles";

/// True once, if a file couldn't be written and hasn't been saved again since. Main thread.
bool TakeSavingFailure();
/// Reports a failure to write one of the player's files without SaveCloudFile. Main thread.
void NoteSavingFailure();
inline constexpr char kUnsavedFiles[] = "Notice.UnsavedFiles";

// Background saving: a thread of its own writes the files one after the other. Main thread.

void StartSavingThread();
/// Writes and reports all queued files first.
void StopSavingThread();
/// Blocks until all queued files are written.
void WaitForSavedFiles();

enum class Wrapping : u8
{
    Cloud, // encrypted, as above
    None,
    Shared, // plain, in the folder that all players share
};

/// Queues a copy of the payload. `onSaved` is called later with the result and may be null. Returns false if out of
/// memory.
bool SaveCloudFile(const char *name, Span<const u8> payload, void (*onSaved)(bool isSaved) = nullptr,
                   Wrapping wrapping = Wrapping::Cloud);
/// Calls `onSaved` for all files written since, in the order they were queued. Once a frame.
void ReportSavedFiles();
}
