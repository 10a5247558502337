#pragma once

// Running lines and commands, and the console's life. Main thread.

#include "core/console/print.h"

namespace Kovra
{
class ConsoleCommand;

/// Where a line comes from decides which names it may use.
enum class ConsoleLineSource
{
    Program,
    InputLine, // also echoed and remembered
    Restricted,
};

/// Runs "Name argument": a command, or a variable to set or print. False when there is no such name. Its output goes to
/// the redirect, if there is one; then nothing is said about an unknown name.
bool ExecuteConsoleLine(const char16_t *line, ConsoleLineSource source, bool *outResult = nullptr,
                        ConsoleSink redirect = nullptr);

/// False when there is no command.
bool RunConsoleCommandObject(const ConsoleCommand *command, const char *argument, bool *outResult = nullptr,
                             ConsoleSink redirect = nullptr);

/// Before any name is registered.
void InitConsole();

void ShutdownConsole();
}
