#pragma once

#include "core/types.h"

namespace Kovra
{
/// Makes a level file the one to play: "Envs/Test/Test.pc". Main thread, like all of these.
void SelectLevel(const char *path);

/// With '\' between folders and none in front. "" before a level was selected.
const char *GetCurrentLevelPath();

/// Hash of the file's name without folders and extension; per-level lists are kept under it.
NameHash GetCurrentLevelName();

/// The file beside the level's that has another extension: ".ts". False when the path gets too long.
[[nodiscard]] bool GetLevelFilePath(const char *extension, char *path, u32 size);
}
