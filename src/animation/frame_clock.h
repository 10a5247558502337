#pragma once

#include "core/types.h"

namespace Kovra
{
/// The clock, in seconds, by which machines synchronise animations. In network games all machines share it, and it
/// continues while paused.
f32 FrameClock();
}
