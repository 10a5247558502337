#pragma once

// Host: guests who look at their own shots. They see nobody who comes for them, and this machine may be unable to show
// it: then its own bullet camera doesn't protect them.

#include "core/types.h"

namespace Kovra
{
/// For so many seconds from now on. 0: he has seen enough.
void NoteGuestCam(EntityId shooter, f32 seconds);
bool IsWatchingGuestCam(EntityId character);
/// Each frame of a level.
void TickGuestCams();
void ForgetGuestCams();
}
