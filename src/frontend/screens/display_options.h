#pragma once

namespace Kovra
{
/// Start-up: the commands "Frontend.Options.Display." by which a page shows its changes of the display settings
/// (render/core/display_settings.h) at once, and has them kept when it is left.
void RegisterDisplayOptionCommands();
}
