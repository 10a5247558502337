#pragma once

namespace Kovra
{
/// The page on which the player chooses what the game tells and shows him. What he sets counts at once.
void RegisterGameOptions();
}
