#pragma once

// From a lobby into the game, all together, and back into it. When everybody is ready the host counts down; then each
// machine joins the host's network game while it still shows the menus, and enters the level once all are connected.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// When the pages of games with others open. Nothing when that has been done.
void InitLobbyController();
/// Once a frame while the menus are shown. True: the level begins.
bool UpdateLobbyController();

/// Seconds until the match starts; below 0 when nothing counts down.
f32 GetMatchCountdown();
/// Host: a match could start now, if all were ready.
bool CanLaunchMatch();
/// Host: without waiting for who isn't ready.
void ForceMatchStart();
bool IsMatchStartForced();
}
