#pragma once

#include "core/types.h"

namespace Kovra
{
/// Makes a level file the one to play, in the mode of the game settings: "Envs/Test/Test.pc". At most 95 characters
/// count. Main thread, like all of these.
void SelectLevel(const char *path);

/// Only the path, for menus that still let the player choose.
void SetCurrentLevelPath(const char *path);

/// With '\' between folders and none in front. "" before a level was selected.
const char *GetCurrentLevelPath();

/// Hash of the file's name without folders and extension; per-level lists are kept under it.
NameHash GetCurrentLevelName();

/// The file beside the level's that has another extension: ".ts". False when the path gets too long.
[[nodiscard]] bool GetLevelFilePath(const char *extension, char *path, u32 size);

/// The texture of its map, for GetTextureIndex.
NameHash GetLevelMapPicture();
}
