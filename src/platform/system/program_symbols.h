#pragma once

namespace Kovra
{
/// Keeps the names of the program's functions at hand for crash reports. Nothing when the program was stripped of them.
void LoadProgramSymbols();

/// The function that holds an address, null when it isn't one of the program's own. Only reads memory.
const char *FindProgramSymbol(const void *address);
}
