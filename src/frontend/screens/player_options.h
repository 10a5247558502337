#pragma once

namespace Kovra
{
/// Start-up: registers what the pages of sound and controls bind to. They edit copies, through the variables
/// "Frontend.Options.Audio." and "Frontend.Options.Controls.".
void RegisterPlayerOptionCommands();

/// Restores the defaults of the mouse options, which are on the page of the keys.
void ResetMouseOptions();

/// Keeps the options in the profile if they have changed. areChanged: something other than these pages has changed
/// them.
void SavePlayerOptions(bool areChanged = false);
}
