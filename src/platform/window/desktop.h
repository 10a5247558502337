#pragma once

// Shared by the files of this folder.

#include "platform/window/window.h"

union SDL_Event;
struct SDL_Window;

namespace Kovra
{
/// Starts the window system, or a simulated one if there is no display. May be called again.
void StartDesktop();
bool IsDesktopSimulated();

Window *OpenSdlWindow(const WindowOptions &options);
void SetWindowIcon(SDL_Window *window);
Window *OpenSimulatedWindow(const WindowOptions &options);

/// Carries out the program's requests on a simulated desktop.
void StepSimulatedDesktop();

/// Call when the keyboard layout may have changed.
void ReadKeyboardLayout();
/// Returns the scan code of a key, for scripted events. 0 if there is none.
u32 FindScanCode(u32 key);
void ReleaseAllKeys();
/// Call when the program has moved the cursor: the event that follows isn't a movement of the mouse.
void ExpectCursorAt(i32 x, i32 y);

void HandlePadEvent(const SDL_Event &event);
void RenewPadRumble();
void ClosePads();
}
