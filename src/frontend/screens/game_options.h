#pragma once

namespace Kovra
{
/// Registers the page on which the player chooses what the game tells and shows him. Changes take effect at once.
void RegisterGameOptions();
}
