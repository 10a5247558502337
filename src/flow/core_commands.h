#pragma once

namespace Kovra
{
/// The game's own start: after all subsystems, before the first frame. Enters the "Core." commands, with which the
/// menus start, leave and restart games.
void InitGame();
}
