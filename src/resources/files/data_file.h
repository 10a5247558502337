#pragma once

// The data files of the game: levels, models, sounds, texts. At most 12 are open at a time; each is named by a handle.
//
// A file reads the same whether it is stored plain or packed (compressed.h): positions and sizes are those of its
// content. When content packs are in use (content_packs.h), a pack's file stands in for the one that is asked for.
//
// Any thread opens and closes files; an open one belongs to one thread at a time. Most readers want a Stream instead:
// data_stream.h.

#include "core/types.h"

namespace Kovra
{
inline constexpr i32 kNoDataFile = -1;

/// kNoDataFile when there is no such file, when it is empty or damaged, and when too many are open.
/// wantsDigest: keep an MD5 digest of everything read and skipped.
[[nodiscard]] i32 OpenDataFile(const char *path, bool wantsDigest = false);

/// kNoDataFile is fine. digest: 16 bytes for the digest of a file that was opened with one, else null.
void CloseDataFile(i32 handle, u8 *digest = nullptr);

/// All or nothing. False for 0 bytes.
[[nodiscard]] bool ReadDataFile(i32 handle, void *destination, u32 length);

bool SkipDataFile(i32 handle, u32 length);

/// Goes to any byte of the file. Packed files and files with a digest are read again up to there, and the digest takes
/// in once more what is read again.
[[nodiscard]] bool SeekDataFile(i32 handle, u32 position);

/// The rest of a line of text, without its end. Returns the number of characters stored, at most capacity - 1.
u32 ReadDataFileLine(i32 handle, char *destination, u32 capacity);

/// A text that is stored with a zero behind it and fills whole words. Valid until the calling thread reads the next
/// one. Null for the mark of no text. At most 511 characters are kept, the stored text is read to its end.
/// outWords: how many words it took in the file.
const char *ReadDataFileString(i32 handle, u32 *outCharacters = nullptr, u32 *outWords = nullptr);

/// Has a thread read the whole file into memory, for readers that must not wait for the disk. Reads and seeks fail
/// until it is there. Right after OpenDataFile.
[[nodiscard]] bool StartThreadedFileRead(i32 handle);

u32 GetDataFilePosition(i32 handle);

/// 0 for kNoDataFile.
u32 GetDataFileSize(i32 handle);

/// As the opener gave it, cut to 255 characters. The handle may have a load group in its highest byte.
const char *GetDataFilePath(i32 handle);

/// Also true for a folder.
bool FileExists(const char *path);

/// A step of start-up. Files can be opened without it, but not with other cipher keys than the usual ones.
void InitDataFiles();

/// A step of shut-down: closes what is still open.
void CloseAllDataFiles();
}
