#pragma once

// The console's last 128 lines and which of them are in view. Any thread.

#include "core/types.h"

namespace Kovra
{
inline constexpr u32 kConsoleLineSize = 128; // in characters, with the terminator

struct ConsoleLine
{
    char16_t mText[kConsoleLineSize];
};

/// Puts a text behind the newest line, in several lines where the panel breaks it, and scrolls towards it.
bool StoreConsoleLine(const char16_t *text);

/// How many texts were ever stored.
u32 GetConsoleTextCount();

/// Hears every text that is stored, whole, on the thread that prints it. Set while no other thread runs. Null: none.
void SetConsoleListener(void (*listener)(const char16_t *text));

void ClearConsoleLines();
u32 GetConsoleLineCount();

/// 0 is the oldest. False when there is none.
bool GetConsoleLine(u32 index, ConsoleLine &outLine);

/// Moves the view by up to ten lines and returns by how many.
u32 ScrollConsoleView(bool towardsNewest);

/// For drawing from the bottom up: copies the last line in view and those before it. Returns how many.
u32 GetConsoleLinesInView(ConsoleLine *outLines, u32 maximum);

/// The panel tells how many characters of a text fit on one line of it. Only asked on the main thread.
using ConsoleLineMeasure = u32 (*)(const char16_t *text);
void SetConsoleLineMeasure(ConsoleLineMeasure measure);
}
