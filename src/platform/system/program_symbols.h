#pragma once

namespace Kovra
{
/// Loads the names of the program's functions for crash reports. No effect if the program was stripped of them.
void LoadProgramSymbols();

/// Returns the function that contains an address, or null if it isn't one of the program's own. Only reads memory.
const char *FindProgramSymbol(const void *address);
}
