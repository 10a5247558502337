#pragma once

// The world behind the front end's menus: a small level of its own, which is loaded again whenever the player comes
// back from a game. The menus' own states build on this.
//
//     EnterFrontEndWorld();
//     ... each frame: UpdateFrontEndWorld()
//     LeaveFrontEndWorld();
//
// Main thread.

namespace Kovra
{
inline constexpr char kMenuSceneFile[] = "Envs\\3D_FrontEnd\\3D_FrontEnd.pc";
/// The fort itself, which that scene shares with the level: it lies beside the level's file.
inline constexpr char kFortWorldFile[] = "Envs/Fort/Fort_LVL01.world";

/// Requests the front end's files. withLoadingScreen: false at the program's start, which has screens of its own.
void LoadFrontEndSet(bool withLoadingScreen);

/// Loads the front end's files if they aren't there.
void EnterFrontEndWorld();

/// Runs the update tasks and draws the frame. Returns false while there is only a loading screen.
bool UpdateFrontEndWorld();

/// Also ends the game session, which entities don't outlive.
void LeaveFrontEndWorld();

/// Call before the first frame.
void ResetFrontEndWorld();

/// Registers "FrontEnd.HasScene", for pages.
void RegisterFrontEndWorld();
}
