#pragma once

// The pause of a single player's level. Asking for it only raises a flag. While the flag is up the game's time stands
// still and the pause page is opened as soon as it may be; the page closes itself once the flag is down. So closing the
// page doesn't end the pause: "Frontend.InGame.Pause.OnBackRequest" does.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// Steps of the front end's start and end.
void StartPauseMenu();
void ShutdownPauseMenu();

/// When a level begins or goes back to a checkpoint, and when it ends.
void ResetPauseForLevel();

/// An update task of a level: the pause key, the page and the game's time.
void UpdatePause();

void RequestPauseMenu();
void SetLocalPauseRequest(bool isOn);

/// The page is open. needsActive: and has been seen.
bool IsPauseMenuShown(bool failsIfClosing = false, bool needsActive = false);

/// The game stands still for the pause menu, or for another page that asks for it.
bool IsGamePaused();

/// Of the game's time: 1 is normal, and almost nothing counts as 0.
void SetTimeScale(f32 scale);
}
