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

/// Requests the front end's files. The program's start has screens of its own.
void LoadFrontEndSet(bool withLoadingScreen);

/// Loads what isn't there.
void EnterFrontEndWorld();

/// Runs the update tasks and draws the frame. False while there is nothing but a loading screen yet.
bool UpdateFrontEndWorld();

/// Ends the game session as well: entities don't outlive it.
void LeaveFrontEndWorld();

/// Before the first frame.
void ResetFrontEndWorld();

/// "FrontEnd.HasScene", for pages.
void RegisterFrontEndWorld();
}
