#pragma once

#include "core/types.h"

namespace Kovra
{
class IniFile;

/// Start-up: the page on which the player chooses how hard the game is, and the menus that lead there.
void RegisterDifficultyCommands();

// In the file of the player's options.
void ReadDifficulty(const IniFile &file);
/// Returns the length of the text.
u32 WriteDifficulty(char *text, u32 size);
}
