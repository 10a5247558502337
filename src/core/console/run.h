#pragma once

// The console: names for everything that can be run or set while the program runs, and a place for its messages.
//
//     InitConsole();       // start-up, before any name is registered (registry.h)
//     ConsoleInputStep();  // each frame with a console: the player's key, typing and the panel (panel.h)
//     ResetConsole();      // between levels
//     ShutdownConsole();
//
// Output is in print.h, its lines in lines.h. Here lines and commands are run. Main thread.

#include "core/console/lines.h"
#include "core/console/print.h"
#include "core/containers/dynamic_string.h"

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

/// Runs "Name argument": a command, or a variable to set or print. False when there is no such name, when the line is
/// empty, longer than 127 characters or begins with two backslashes. Its output goes to the redirect, if there is one;
/// then nothing is said about an unknown name.
bool ExecuteConsoleLine(const char16_t *line, ConsoleLineSource source, bool *outResult = nullptr,
                        ConsoleSink redirect = nullptr);

/// Returns where a password or the like begins that may not be shown, printed or remembered; null if there is none. The
/// name before it may itself follow others, as in "Rcon Lobby.Password lamp".
const char16_t *FindSecret(const char16_t *line);

/// What may be shown of a line: "Lobby.Password ***".
struct ShownLine
{
    explicit ShownLine(const char16_t *line);

    char16_t mText[kConsoleLineSize + 3];
};

/// A line of the program's own.
bool RunConsoleLine(const char16_t *line, bool *outResult = nullptr, ConsoleSink redirect = nullptr);

/// Runs a command without a line. False when it is null.
bool RunConsoleCommandObject(const ConsoleCommand *command, const char *argument, bool *outResult = nullptr,
                             ConsoleSink redirect = nullptr);

/// A command that GUI data names.
struct GUICommandBinding
{
    DynamicString mName;
    NameHash mKey = 0;
    DynamicString mDefaultArgument;
};

/// The command's result; false when there is no such command. A null argument takes the default one.
bool RunGUICommand(const GUICommandBinding &binding, const char *argument, ConsoleSink redirect = nullptr);

void InitConsole();

/// Removes all names.
void ShutdownConsole();
}
