#pragma once

#include "core/types.h"

namespace Kovra
{
/// Seconds by which machines tell each other how far an animation has got: in a network game the clock that they share,
/// which goes on in a pause.
f32 FrameClock();
}
