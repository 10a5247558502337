#pragma once

namespace Kovra
{
/// Starts the game itself: after all subsystems, before the first frame. Registers the "Core." commands, with which the
/// menus start, leave and restart games.
void InitGame();
}
