#pragma once

// Which camera the player looks through. The first of these that there is:
//
//     the fly camera, a cutscene, a running bullet camera, the player's own when he watches others,
//     that of his character, the player's own
//
// Only this updates them. Main thread.

namespace Kovra
{
/// Once a frame, after everything has moved.
void UpdatePlayerView();
}
