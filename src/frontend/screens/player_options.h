#pragma once

namespace Kovra
{
/// Start-up: what the pages of sound and controls bind to. They edit copies, through the variables
/// "Frontend.Options.Audio." and "Frontend.Options.Controls.".
void RegisterPlayerOptionCommands();

/// Nothing when nothing was changed. areChanged: by others than these pages.
void SavePlayerOptions(bool areChanged = false);
}
