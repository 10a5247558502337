#pragma once

// The HUD's pages over a running level. The pages of the scope and of the binoculars stay open while they are requested
// each frame; otherwise the main page comes back.

#include "core/types.h"

namespace Kovra
{
/// Returns false while the level ends and while a benchmark runs.
bool CanShowHUD();

/// Shows the main page, or closes all pages of the HUD.
void ShowHUD(bool isShown);

/// Requests the page of the scope or of the binoculars for this frame. page: a LevelPage.
void RequestHeldMenu(u32 page);
/// Opens and closes pages as requested since the last call.
void ProcessInGameMenuRequests();

void SetInScope(bool isOn);
void SetLookingThroughBinoculars(bool isOn);
}
