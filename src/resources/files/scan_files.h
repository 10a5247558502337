#pragma once

#include "core/types.h"

namespace Kovra
{
/// Calls a function such as LoadChunkFile for every file in a folder, in the game's own data and in content packs.
/// Files in packs are passed with the path that opens them, as it is in the pack's list.
///
/// `folder` ends with a separator ("ENVS\"), `extension` begins with a dot. recursive: includes subfolders, the deepest
/// first.
void ScanFiles(const char *folder, const char *extension, bool (*callback)(const char *path), bool recursive,
               bool packsOnly);

/// Whether the whole text matches the pattern: '?' stands for one character, '*' for any number of them.
bool MatchWildcard(const char *text, const char *pattern, bool ignoreCase);
}
