#pragma once

// Shared by the files of this folder.

#include "platform/window/window.h"

union SDL_Event;
struct SDL_Window;

namespace Kovra
{
/// Brings up the window system, and a simulated one where there is no display. May be called again.
void StartDesktop();
bool IsDesktopSimulated();

Window *OpenSdlWindow(const WindowOptions &options);
void SetWindowIcon(SDL_Window *window);
Window *OpenSimulatedWindow(const WindowOptions &options);

/// A simulated desktop does what the program wished for.
void StepSimulatedDesktop();

/// The layout of the keyboard may have changed.
void ReadKeyboardLayout();
/// The place of a key, for events made of code. 0 for none.
u32 FindScanCode(u32 key);
void ReleaseAllKeys();
/// The program has put the cursor there: the event that follows is no movement of the mouse.
void ExpectCursorAt(i32 x, i32 y);

void HandlePadEvent(const SDL_Event &event);
void RenewPadRumble();
void ClosePads();
}
