#pragma once

namespace Kovra
{
/// Start-up: the page on which the player chooses how hard the game is, and the menus that lead there.
void RegisterDifficultyCommands();
}
