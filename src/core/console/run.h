#pragma once

// The console: names for everything that can be run or set while the program runs, and its messages.
//
//     InitConsole();       // start-up, before any name is registered (registry.h)
//     ConsoleInputStep();  // each frame with a console: the player's key, typing and the panel (panel.h)
//     ResetConsole();      // between levels
//     ShutdownConsole();
//
// For output see print.h, for its lines lines.h. This header runs lines and commands. Main thread.

#include "core/console/lines.h"
#include "core/console/print.h"
#include "core/containers/dynamic_string.h"

namespace Kovra
{
class ConsoleCommand;

/// The source of a line decides which names it may use.
enum class ConsoleLineSource
{
    Program,
    InputLine, // also echoed and remembered
    Restricted,
};

/// Runs "Name argument": a command, or a variable to set or print. Returns false if there is no such name or if the
/// line is empty, longer than 127 characters or begins with two backslashes. Output goes to the redirect, if there is
/// one; then unknown names aren't reported.
bool ExecuteConsoleLine(const char16_t *line, ConsoleLineSource source, bool *outResult = nullptr,
                        ConsoleSink redirect = nullptr);

/// Returns the start of a password or the like, which must not be shown, printed or remembered, or null if there is
/// none. The name before it may follow others, as in "Rcon Lobby.Password lamp".
const char16_t *FindSecret(const char16_t *line);

/// A line with its secrets hidden: "Lobby.Password ***".
struct ShownLine
{
    explicit ShownLine(const char16_t *line);

    char16_t mText[kConsoleLineSize + 3];
};

/// Runs a line of the program itself.
bool RunConsoleLine(const char16_t *line, bool *outResult = nullptr, ConsoleSink redirect = nullptr);

/// Runs a command directly. Returns false if it is null.
bool RunConsoleCommandObject(const ConsoleCommand *command, const char *argument, bool *outResult = nullptr,
                             ConsoleSink redirect = nullptr);

/// A command named in GUI data.
struct GUICommandBinding
{
    DynamicString mName;
    NameHash mKey = 0;
    DynamicString mDefaultArgument;
};

/// Returns the command's result, or false if there is no such command. A null argument stands for the default one.
bool RunGUICommand(const GUICommandBinding &binding, const char *argument, ConsoleSink redirect = nullptr);

void InitConsole();

/// Removes all names.
void ShutdownConsole();
}
