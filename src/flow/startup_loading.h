#pragma once

// What the program loads before the player sees the front end, in two passes: the data that every later screen needs
// behind the logo page, then the legal page. Each page stays for 6 seconds at least.
//
// Main thread.

namespace Kovra
{
/// Before the first frame.
void ResetStartupLoading();

/// Once a frame; draws the frame too. True when all is done.
bool RunLoadStateMachine();
}
