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

/// Handles one key, as described in core/input/text_entry.h.
void FeedConsoleKey(char16_t key);

void ClearConsoleInputLine();

/// Adds the line to the history.
void AddConsoleHistoryEntry();

/// Leaves the history: the next look at it begins with the newest line.
void LeaveConsoleHistory();
}
