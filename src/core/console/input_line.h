#pragma once

// The line being typed into the console: editing, the last eight lines, completion of names.
//
// Main thread.

#include "core/console/lines.h"

namespace Kovra
{
struct ConsoleInputLine
{
    char16_t mText[kConsoleLineSize];
    u32 mCaret;
};

/// For drawing.
const ConsoleInputLine &GetConsoleInputLine();

/// Once a frame while the console is open: takes what was typed.
void EditConsoleInputLine();

/// One key, as core/input/text_entry.h describes them.
void FeedConsoleKey(char16_t key);

void ClearConsoleInputLine();

/// Remembers the line.
void AddConsoleHistoryEntry();

/// The next look at the remembered lines begins with the newest.
void LeaveConsoleHistory();
}
