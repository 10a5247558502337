#pragma once

namespace Kovra
{
/// Start-up: registers the names of the front end's menus that pages bind to. Those of the options are in
/// player_options.h and display_options.h.
void RegisterMenuCommands();
}
