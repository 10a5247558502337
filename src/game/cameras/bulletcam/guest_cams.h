#pragma once

// Host: guests who watch bullet cameras of their own shots. They can't see an attacker, and this machine may be unable
// to show the shot: then its own bullet camera doesn't protect them.

#include "core/types.h"

namespace Kovra
{
/// Protects the shooter for so many seconds from now on. 0: his bullet camera has ended.
void NoteGuestCam(EntityId shooter, f32 seconds);
bool IsWatchingGuestCam(EntityId character);
/// Each frame of a level.
void TickGuestCams();
void ForgetGuestCams();
}
