#pragma once

// The player's saved files, in the folder of whoever plays (saves/users/local_user.h). Each is a payload with a
// checksum, padded and enciphered:
//
//     u16 checksum   over all that follows
//     payload
//     1 to 8 zeros   so that the whole is a multiple of 8 bytes
//
// How long the payload was isn't stored: its own format must tell.

#include "core/types.h"

namespace Kovra
{
template <class T>
class DynamicArray;
class Stream;

/// Writes it now, whole or not at all. Any thread.
[[nodiscard]] bool WriteCloudFile(const char *name, Span<const u8> payload);

/// The payload with the zeros behind it. False, and nothing in the array, when there is no such file. A damaged one is
/// set aside, and counts as none. Main thread.
[[nodiscard]] bool ReadCloudFile(const char *name, DynamicArray<u8> &outPayload);

/// Of a file that begins with its owner: what stands behind him. Another player's is set aside, too. Main thread.
[[nodiscard]] bool ReadOwnFile(const char *name, DynamicArray<u8> &outContent);
/// At the beginning of such a file.
void WriteOwner(Stream &stream);

bool HasCloudFile(const char *name);

/// For one that can't be used, or is another player's: it stays as "NAME.damaged", a later one as "NAME.damaged2"
/// and so on. Main thread.
void SetCloudFileAside(const char *name);
/// The same for any other file, by its path. Returns false if it can't be renamed.
bool SetFileAside(const char *path);
/// Since the last call. Main thread.
bool WasFileSetAside();
/// Key of the text that tells the player.
inline constexpr char kDamagedFiles[] = "Notice.DamagedFiles";

/// True once, after the first file that couldn't be written. Main thread.
bool TakeSavingFailure();
/// For the player's files that others write. Main thread.
void NoteSavingFailure();
inline constexpr char kUnsavedFiles[] = "Notice.UnsavedFiles";

// Saving beside the game: a thread of its own writes one file after the other. Main thread.

void StartSavingThread();
/// Writes what is left, and reports it.
void StopSavingThread();
/// Until everything is written.
void WaitForSavedFiles();

enum class Wrapping : u8
{
    Cloud, // as above
    None,
    Shared, // none, in the folder of all players
};

/// Copies the payload. `onSaved` says later how it went; null is fine. False without memory.
bool SaveCloudFile(const char *name, Span<const u8> payload, void (*onSaved)(bool isSaved) = nullptr,
                   Wrapping wrapping = Wrapping::Cloud);
/// Tells who has asked, in the order of their calls. Once a frame.
void ReportSavedFiles();
}
