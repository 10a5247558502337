#pragma once

#include "core/types.h"

namespace Kovra
{
/// Where a line comes from decides which names it may use.
enum class ConsoleLineSource
{
    Program,
    InputLine,
    Restricted,
};

/// Runs "Name argument": a command, or a variable to set or print. False when there is no such name.
bool ExecuteConsoleLine(const char16_t *line, ConsoleLineSource source, bool *outResult = nullptr);

/// Before any name is registered.
void InitConsole();

void ShutdownConsole();
}
