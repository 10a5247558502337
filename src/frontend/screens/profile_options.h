#pragma once

// Copies options between the player's profile (saves/profile/) and the systems that use them. The options pages call
// these.

namespace Kovra
{
/// Applies the options of the profile.
void ApplyProfileOptions();
/// Puts the present options into the profile.
void KeepProfileOptions();

/// Start-up.
void RegisterProfileCommands();
}
