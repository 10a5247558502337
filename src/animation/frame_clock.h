#pragma once

#include "core/types.h"

namespace Kovra
{
/// Seconds by which all machines show an animation alike, and by which a mind waits for it: game time, which stands
/// still in a pause. A network game has no pause, and takes the clock that its machines share.
f32 FrameClock();
}
