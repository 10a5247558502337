#pragma once

#include "core/types.h"

namespace Kovra
{
/// The next line that somebody has typed where the program was started, without its end. False when there is none yet,
/// or none any more. What doesn't fit is cut off. Main thread.
bool ReadInputLine(char *outLine, u32 size);
}
