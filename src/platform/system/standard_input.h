#pragma once

#include "core/types.h"

namespace Kovra
{
/// Reads the next line typed in the terminal where the program was started, without its line end. Returns false if
/// there is none yet, or at the end of input. Lines that are too long are cut. Main thread.
bool ReadInputLine(char *outLine, u32 size);
}
