#pragma once

#include "core/types.h"

namespace Kovra
{
class Stream;

/// Opens a data file for reading, from its first byte. The path goes through the rules of the file layer: either
/// separator, any letter case, replacements from content packs. Null when there is no such file, when it is empty, or
/// when too many are open. Any thread; the stream belongs to the caller until CloseDataStream.
///
/// A compressed file shows its content: the stream begins with the plain magic, whatever the file holds.
/// wantsDigest: keep an MD5 digest of everything read and skipped.
[[nodiscard]] Stream *OpenDataStream(const char *path, bool wantsDigest = false);

/// Null is fine. outDigest: 16 bytes, of a stream that was opened with one.
void CloseDataStream(Stream *stream, u8 *outDigest = nullptr);
}
