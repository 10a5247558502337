#pragma once

// Makes the levels of a content pack playable as soon as it is installed. In the menus they are loaded behind a notice;
// during a level, once the player is back in the menus.
//
// Main thread.

namespace Kovra
{
void StartContentBox();
/// Call once a frame.
void LookForNewContent();
}
