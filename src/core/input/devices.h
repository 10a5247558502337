#pragma once

#include "core/types.h"

// All keys, buttons, sticks and mouse movements of the player, as numbers from 0 to 1 that are read once a frame.
// Device 0 is keyboard and mouse, devices 1 to 4 are the gamepads. The gamepad on which the player last pressed a
// button is device 1. For the indices of the values see key_codes.h.
//
//     InitInputDevices();          // after the window
//     ... each frame: UpdateInputDevices();
//     if (IsInputButtonDown(kKeyboardMouse, kKeyEscape)) ...
//
// Game code reads actions instead, see action_map.h. Missing devices and indices out of range read as 0, and so does
// everything while the window has no focus.
//
// Main thread.

namespace Kovra
{
inline constexpr u32 kKeyboardMouse = 0;
inline constexpr u32 kFirstPad = 1;
inline constexpr u32 kInputDeviceCount = 5;

void InitInputDevices();
void ShutdownInputDevices();

/// Call after PumpWindowMessages and before any code reads input.
void UpdateInputDevices();

f32 GetDeviceValue(u32 device, u32 value);
u32 GetDeviceValueCount(u32 device);

/// The value above which an input counts as down.
f32 GetDeviceThreshold(u32 device, u32 value);

/// True in the frame in which the input goes down.
bool IsInputButtonDown(u32 device, u32 value);

/// True while the input is down.
bool IsInputButtonHeld(u32 device, u32 value);

f32 GetDeviceAxis(u32 device, u32 positive, u32 negative);

/// Returns the axis at right angles to the value's own, left or up positive. 0 for values without one.
f32 GetCrossAxisValue(u32 device, u32 value);

/// True if any input of the device is down. Mouse movement and sticks count only on request.
bool AnyDown(u32 device, bool includeMovement);
/// True if any input of the device went down in this frame.
bool AnyPressed(u32 device, bool includeMovement);
/// AnyDown for all devices.
bool IsAnyDeviceInputActive(bool includeMovement);

bool AnyMouseButtonPressed();

/// True if an input that skips a film or a notice was pressed: Escape, space, Return, a click, Start or A.
bool AnySkipInputPressed();

/// True if the player last used a gamepad, not keyboard or mouse, and it is still connected.
bool IsPadInUse();
/// True if the gamepad's buttons are cross, circle, square and triangle instead of A, B, X and Y.
bool DoPadButtonsHaveShapes();
/// True if the player's gamepad was disconnected and no other device has been used since.
bool IsPadLost();

bool IsPadConnected(u32 device);
bool IsAnyPadConnected();

/// "Profile.CMD.Control.IsControllerPluggedIn": prints 1 or 0.
bool PrintIsControllerPluggedIn();

/// In menus, the desktop's cursor moves the pointer; in the game, the mouse is captured. Returns `isOn`.
bool SetMenuPointerMode(bool isOn);

/// Lets the mouse leave the window while the player doesn't aim with it, for example to reach the close button. The GUI
/// then draws the pointer at the cursor. No effect in full screen.
void ShareMouseWithDesktop(bool share);
}
