#pragma once

// Console names of the settings that a host decides: "Dravik2.Settings.FriendlyFire" is for the running game,
// "Frontend.ServerSettings.FriendlyFire" for the copy that he edits.

#include "core/types.h"

namespace Kovra
{
struct HostSettings;

/// Registers all fields, with names that begin with the prefix. `settings` must not be moved afterwards.
void RegisterGameSettingsVariables(HostSettings &settings, const char16_t *prefix);
/// Registers only the rules that pages ask for while a game runs.
void RegisterStoredGameSettingsVariables(HostSettings &settings, const char16_t *prefix);
}
