#pragma once

// Console names under "Dravik2.Settings.", by which pages ask about the running game or the one that the menus prepare.
//
// Main thread.

namespace Kovra
{
void RegisterModeQuestions();
/// Call each frame of the menus. Applies a mode that was set by its console name.
void FollowModeNumber();
}
