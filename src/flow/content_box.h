#pragma once

// Who installs a content pack while he is in the menus can play its levels at once: they are loaded behind a notice.
// From a level he finds them when he comes back.
//
// Main thread.

namespace Kovra
{
void StartContentBox();
/// Once a frame.
void LookForNewContent();
}
