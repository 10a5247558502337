#pragma once

// Output for the player and the developer: the console's lines. A line holds 127 characters, longer ones are cut.
//
//     ConsolePrint(u"%s: %d entities", fileName, count);
//
// Any thread.

#include "core/text/format.h"

namespace Kovra
{
using ConsoleSink = bool (*)(const char16_t *line);

/// While set, the calling thread's lines go to the sink instead of the console, up to 1023 characters long. What the
/// sink itself prints reaches the console. Returns the sink before it.
ConsoleSink SetConsoleRedirect(ConsoleSink sink);
ConsoleSink GetConsoleRedirect();

/// Prints what the console keeps to standard output as well, with date and time in front.
void SetConsoleStandardOutput(bool on);

/// A ready line as it stands. A long one goes on in the next.
bool ConsolePrintLine(const char16_t *line);

/// White space at the end is dropped.
bool ConsolePrintV(const char16_t *format, const FormatArgument *arguments, u32 count);

template <typename... Arguments>
bool ConsolePrint(const char16_t *format, Arguments... arguments)
{
    const FormatArgument list[] = {arguments..., 0};
    return ConsolePrintV(format, list, sizeof...(arguments));
}
}
