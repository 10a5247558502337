#pragma once

// The console names of what a host decides: "Dravik2.Settings.FriendlyFire" is that of the game that runs,
// "Frontend.ServerSettings.FriendlyFire" that of the copy which he edits.

#include "core/types.h"

namespace Kovra
{
struct HostSettings;

/// Names of all fields begin with the prefix. The block must stay where it is.
void RegisterGameSettingsVariables(HostSettings &settings, const char16_t *prefix);
/// Only the rules that pages ask for while a game runs.
void RegisterStoredGameSettingsVariables(HostSettings &settings, const char16_t *prefix);
}
