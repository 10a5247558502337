#pragma once

// The steps of InitConsole and ShutdownConsole. Not to be called by other code.

namespace Kovra
{
/// Names can only be registered while the registry is open. Closing it removes all names.
void OpenConsoleRegistry();
void CloseConsoleRegistry();

void ResetConsoleInputLine();
void InitConsolePanel();
void RegisterBuiltinCommands();
}
