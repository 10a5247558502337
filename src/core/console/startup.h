#pragma once

// The steps of InitConsole and ShutdownConsole. Nobody else calls them.

namespace Kovra
{
/// Registrations are refused until the registry is open and after it is closed. Closing it removes all names.
void OpenConsoleRegistry();
void CloseConsoleRegistry();

void ResetConsoleInputLine();
void InitConsolePanel();
void RegisterBuiltinCommands();
}
