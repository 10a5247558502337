#pragma once

// Output to the console, for players and developers. A line holds 127 characters; longer ones are cut.
//
//     ConsolePrint(u"%s: %d entities", fileName, count);
//
// Thread-safe.

#include "core/text/format.h"

namespace Kovra
{
using ConsoleSink = bool (*)(const char16_t *line);

/// While a sink is set, the calling thread's lines go to it instead of the console, up to 1023 characters long. Lines
/// that the sink itself prints reach the console. Returns the previous sink.
ConsoleSink SetConsoleRedirect(ConsoleSink sink);
ConsoleSink GetConsoleRedirect();

/// Also prints all console lines to standard output, with date and time in front.
void SetConsoleStandardOutput(bool on);

/// Prints a line without formatting it. Long lines are wrapped.
bool ConsolePrintLine(const char16_t *line);

/// Prints a text of several lines. Always returns true.
bool ConsolePrintLines(const char *text);

/// Removes white space at the end.
bool ConsolePrintV(const char16_t *format, const FormatArgument *arguments, u32 count);

template <typename... Arguments>
bool ConsolePrint(const char16_t *format, Arguments... arguments)
{
    const FormatArgument list[] = {arguments..., 0};
    return ConsolePrintV(format, list, sizeof...(arguments));
}
}
