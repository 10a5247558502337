#pragma once

// The console's last 128 lines and the part of them that is in view. Thread-safe.

#include "core/types.h"

namespace Kovra
{
inline constexpr u32 kConsoleLineSize = 128; // in characters, with the terminator

struct ConsoleLine
{
    char16_t mText[kConsoleLineSize];
};

/// Adds a text below the newest line, wrapped to the panel's width, and scrolls towards it.
bool StoreConsoleLine(const char16_t *text);

/// The listener gets every stored text, unwrapped, on the thread that prints it. Set it while no other thread runs;
/// null removes it.
void SetConsoleListener(void (*listener)(const char16_t *text));

void ClearConsoleLines();
u32 GetConsoleLineCount();

/// Index 0 is the oldest line. Returns false if there is no such line.
bool GetConsoleLine(u32 index, ConsoleLine &outLine);

/// Scrolls by up to ten lines and returns the number of lines scrolled.
u32 ScrollConsoleView(bool towardsNewest);

/// Copies the last line in view and those before it, for drawing from the bottom up. Returns the number of lines.
u32 GetConsoleLinesInView(ConsoleLine *outLines, u32 maximum);

/// Returns how many characters of a text fit on one line of the panel. Called only on the main thread.
using ConsoleLineMeasure = u32 (*)(const char16_t *text);
void SetConsoleLineMeasure(ConsoleLineMeasure measure);
}
