#pragma once

#include "core/types.h"

namespace Kovra
{
/// Calls a function such as LoadChunkFile for every file of a folder, of the game's own data and of the content packs.
/// Those of packs come with the path that opens them, which is the one in the pack's list.
///
/// `folder` ends with its separator ("ENVS\"), `extension` begins with its dot. recursive: also the folders below it,
/// the deepest first.
void ScanFiles(const char *folder, const char *extension, bool (*callback)(const char *path), bool recursive,
               bool packsOnly);

/// Whether the whole text fits the pattern: '?' stands for one character, '*' for any number of them.
bool MatchWildcard(const char *text, const char *pattern, bool ignoreCase);
}
