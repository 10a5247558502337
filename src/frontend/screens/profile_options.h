#pragma once

// Between the player's profile (saves/profile/) and those who use what he has set. The pages of the options call
// these.

namespace Kovra
{
/// What the profile says counts from now on.
void ApplyProfileOptions();
/// What counts is put into the profile.
void KeepProfileOptions();

/// Start-up.
void RegisterProfileCommands();
}
