#pragma once

// The player's saved files. Each is a payload with a checksum, padded and enciphered:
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

/// Writes it now, whole or not at all. Any thread.
[[nodiscard]] bool WriteCloudFile(const char *name, Span<const u8> payload);

/// The payload with the zeros behind it. False, and nothing in the array, when there is no such file or it is damaged.
/// Any thread.
[[nodiscard]] bool ReadCloudFile(const char *name, DynamicArray<u8> &outPayload);

bool HasCloudFile(const char *name);

// Saving beside the game: a thread of its own writes one file after the other. Main thread.

void StartSavingThread();
/// Writes what is left, and reports it.
void StopSavingThread();
/// Until everything is written.
void WaitForSavedFiles();
/// Copies the payload. `isSaved` says later how it went; null is fine. False without memory.
bool SaveCloudFile(const char *name, Span<const u8> payload, void (*onSaved)(bool isSaved) = nullptr);
/// Tells who has asked. Once a frame.
void ReportSavedFiles();
}
