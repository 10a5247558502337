#pragma once

#include "core/types.h"

namespace Kovra
{
/// Selects the level file to play in the mode of the game settings: "Envs/Test/Test.pc". Paths are cut after 95
/// characters. Main thread, like all functions here.
void SelectLevel(const char *path);

/// True in a prologue, which can't be paused. Set for a new campaign until its level is loaded, and by levels.
extern bool gIsPrologue;

/// Returns whether the level is there to teach the game. Levels of content packs may be.
bool IsTutorialSelected();

/// Sets only the path, for menus in which the player is still choosing.
void SetCurrentLevelPath(const char *path);

/// Returns the path with '\' between folders and none in front, or "" before a level was selected.
const char *GetCurrentLevelPath();

/// Hash of the file's name without folders and extension; per-level lists are kept under it.
NameHash GetCurrentLevelName();

/// Builds the path of the file beside the level's with another extension, such as ".ts". Returns false if it is too
/// long.
[[nodiscard]] bool GetLevelFilePath(const char *extension, char *path, u32 size);

/// The texture of the level's map, for GetTextureIndex.
NameHash GetLevelMapPicture();
}
