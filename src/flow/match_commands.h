#pragma once

namespace Kovra
{
/// Names that start a match from the menus' console, for whoever tries one without a lobby.
void RegisterMatchCommands();
}
