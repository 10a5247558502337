#pragma once

// The menus around a game: the way from the title to the main menu, and the console names that pages bind to. The pages
// themselves are data (src/data/pages), the world behind them belongs to the game flow (flow/front_end_loading.h).
//
//     StartFrontEnd();                 // start-up, after the GUI
//     EnterFrontEnd();                 // with the application state
//     ... each frame: UpdateFrontEnd(UpdateFrontEndWorld);
//     LeaveFrontEnd();
//     ShutdownFrontEnd();              // before the GUI
//
// Questions are in screens/confirm_box.h, the pause of a level in screens/pause_menu.h.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
void StartFrontEnd();
void ShutdownFrontEnd();

enum FeSubState : i32
{
    FeStart = 0,
    FeLoading = 1,
    FeTitle = 3, // the first time only
    FeMainMenu = 4,
};

void EnterFrontEnd();
/// updateWorld: runs what lies behind the menus and draws the frame; returns false while that isn't there yet.
void UpdateFrontEnd(bool (*updateWorld)());
void LeaveFrontEnd();

/// Returns true if the 3D scene shows behind the menus: the fort, or the paused level. Without a graphics card a
/// painting takes its place, which is kinder to the processor, unless the game was started with "-menuscene".
bool AreMenusBeforeWorld();

/// The change happens in the next update.
void RequestFeSubState(FeSubState state);
/// Returns FeStart outside the front end.
FeSubState GetFeSubState();
}
