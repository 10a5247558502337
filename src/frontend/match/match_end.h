#pragma once

// What pages ask of a match: how it stands, and how it has ended.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
void RegisterMatchNames();
/// Each frame of a level.
void UpdateMatchPages();

/// It is over: the pages say who has won, until everybody has read it.
void OpenMatchEnd();
bool IsMatchEndShown();

/// For the log of a server: why the match is over, and everybody's score. Prints them to the console.
void PrintMatchResult();
}
