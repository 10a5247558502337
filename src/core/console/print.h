#pragma once

// Output for the player and the developer: the console's lines. A line holds 127 characters, longer ones are cut.

#include "core/text/format.h"

namespace Kovra
{
using ConsoleSink = bool (*)(const char16_t *line);

/// While set, lines go to the sink instead of the console. Returns the sink before it.
ConsoleSink SetConsoleRedirect(ConsoleSink sink);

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
