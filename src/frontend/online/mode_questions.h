#pragma once

// "Dravik2.Settings.": what pages ask about the game that runs, or that the menus prepare.
//
// Main thread.

namespace Kovra
{
void RegisterModeQuestions();
/// Each frame of the menus: who has set the mode by its name changes it here.
void FollowModeNumber();
}
