#pragma once

// The HUD's pages over a running level. The scope's and the binoculars' page stay open for as long as they are asked
// for in each frame; otherwise the main page comes back.

#include "core/types.h"

namespace Kovra
{
/// False while the level ends and while a benchmark runs.
bool CanShowHUD();

/// The main page. Off: closes all of them.
void ShowHUD(bool isShown);

/// By LevelPage: the scope or the binoculars, for this frame.
void RequestHeldMenu(u32 page);
/// Opens and closes what was asked for since the last call.
void ProcessInGameMenuRequests();

void SetInScope(bool isOn);
void SetLookingThroughBinoculars(bool isOn);
}
