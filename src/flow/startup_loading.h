#pragma once

// Loads the program's data before the player sees the front end, in two passes: what every later screen needs behind
// the logo page, then the rest behind the legal page. Each page stays for 6 seconds at least.
//
// Main thread.

namespace Kovra
{
/// Call before the first frame.
void ResetStartupLoading();

/// Call once a frame; draws the frame too. Returns true when all is done.
bool RunLoadStateMachine();
}
