#pragma once

// The pause. Asking for it only raises a flag. While the flag is up the game's time stands still and the pause page is
// opened as soon as it may be; the page closes itself once the flag is down. So closing the page doesn't end the pause:
// "Frontend.InGame.Pause.OnBackRequest" does.
//
// Friends pause together: each has a flag in his PlayerInfo, every machine sees all of them, and the host lets the game
// go on when everybody wants to. A film that one of them has begun takes the place of the pause page until it ends.
// Adversaries can open the page, but the match goes on.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// Steps of the front end's start and end.
void StartPauseMenu();
void ShutdownPauseMenu();

/// Call when a level begins or goes back to a checkpoint, and when it ends.
void ResetPauseForLevel();

/// An update task of a level: the pause key, the page and the game's time.
void UpdatePause();

/// Returns true if it was pressed in this frame.
bool IsPauseKeyPressed();

void RequestPauseMenu();
void SetLocalPauseRequest(bool isOn);

/// Returns true if the page is open. needsActive: and has been seen.
bool IsPauseMenuShown(bool failsIfClosing = false, bool needsActive = false);

/// Returns true while the game is paused by the pause menu, or by another page that asks for it.
bool IsGamePaused();

/// Sets the level's slow motion: 1 is normal. Lasts beyond pauses and bullet cameras, until the level restarts.
void SetGameSpeed(f32 speed);
/// Call after something else has changed the time scale.
void ApplyGameSpeed();
/// Sets the time scale of the game at once: 1 is normal, and almost nothing counts as 0.
void SetTimeScale(f32 scale);
}
