#pragma once

// The state and the result of a match, for pages.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
void RegisterMatchNames();
/// Call each frame of a level.
void UpdateMatchPages();

/// Opens the pages that say who has won. They stay until everybody has read them.
void OpenMatchEnd();
bool IsMatchEndShown();

/// Prints why the match is over, and everybody's score, to the console: for a server's log.
void PrintMatchResult();
}
