#pragma once

#include "core/types.h"

namespace Kovra
{
class Stream;

/// Opens a data file for reading, from its first byte. The path follows the rules of the file layer: either separator,
/// any letter case, replacements from content packs. Returns null if the file is missing or empty, or if too many are
/// open. Any thread; the stream belongs to the caller until CloseDataStream.
///
/// Compressed files are decompressed: the stream always begins with the plain magic. wantsDigest: computes an MD5
/// digest of everything read and skipped.
[[nodiscard]] Stream *OpenDataStream(const char *path, bool wantsDigest = false);

/// Accepts null. outDigest: receives the 16-byte digest if the stream was opened with one.
void CloseDataStream(Stream *stream, u8 *outDigest = nullptr);
}
