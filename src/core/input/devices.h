#pragma once

#include "core/types.h"

// Everything that the player can press, push or move, as numbers from 0 to 1 that are read once a frame. Device 0 is
// the keyboard with the mouse, devices 1 to 4 are the pads. The one on which he last pressed a button is device 1.
// key_codes.h names the values.
//
//     InitInputDevices();          // after the window
//     ... each frame: UpdateInputDevices();
//     if (IsInputButtonDown(kKeyboardMouse, kKeyEscape)) ...
//
// Game code asks actions instead, see action_map.h. A missing device, an index too high and a window without the focus
// all read as 0.
//
// Main thread.

namespace Kovra
{
inline constexpr u32 kKeyboardMouse = 0;
inline constexpr u32 kFirstPad = 1;
inline constexpr u32 kInputDeviceCount = 5;

void InitInputDevices();
void ShutdownInputDevices();

/// After PumpWindowMessages and before anybody reads input.
void UpdateInputDevices();

f32 GetDeviceValue(u32 device, u32 value);
u32 GetDeviceValueCount(u32 device);

/// A value counts as down only above this.
f32 GetDeviceThreshold(u32 device, u32 value);

/// Went down in this frame.
bool IsInputButtonDown(u32 device, u32 value);

/// Is down.
bool IsInputButtonHeld(u32 device, u32 value);

f32 GetDeviceAxis(u32 device, u32 positive, u32 negative);

/// Of the axis at right angles to the one that the value belongs to, left or up positive. 0 for values without one.
f32 GetCrossAxisValue(u32 device, u32 value);

/// Something of the device is down. Mouse movement and sticks count only on request.
bool AnyDown(u32 device, bool includeMovement);
/// The same for what went down in this frame.
bool AnyPressed(u32 device, bool includeMovement);
/// AnyDown for all devices.
bool IsAnyDeviceInputActive(bool includeMovement);

bool AnyMouseButtonPressed();

/// What ends a film or a notice: Escape, space, Return, a click, Start or A.
bool AnySkipInputPressed();

/// The player used a pad last, not keyboard or mouse, and it is still there.
bool IsPadInUse();
/// Cross, circle, square and triangle in place of A, B, X and Y.
bool DoPadButtonsHaveShapes();
/// It is gone, and he has touched nothing else yet.
bool IsPadLost();

bool IsPadConnected(u32 device);
bool IsAnyPadConnected();

/// "Profile.CMD.Control.IsControllerPluggedIn": prints 1 or 0.
bool PrintIsControllerPluggedIn(bool showHelp);

/// In menus the desktop's cursor moves the pointer; in the game the mouse is captured. Returns `isOn`.
bool SetMenuPointerMode(bool isOn);

/// While nobody aims with it, the mouse may leave a window, to its close button for instance. The pointer then stands
/// where the cursor is, and the GUI draws it. Full screen keeps the mouse.
void ShareMouseWithDesktop(bool share);
}
