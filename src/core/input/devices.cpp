#include "core/input/devices.h"

#include "core/console/print.h"
#include "core/input/action_map.h"
#include "core/input/key_codes.h"
#include "core/input/pointer.h"
#include "core/time/frame_timer.h"
#include "core/window/frame_keys.h"
#include "core/window/main_window.h"
#include "platform/system/process.h"
#include "platform/window/pads.h"
#include "platform/window/window.h"
#include "platform/window/window_input.h"

#include <cmath>
#include <cstring>
#include <initializer_list>
#include <utility>

namespace Kovra
{
static constexpr f32 kMouseSensitivity = 0.0005f;
static constexpr f32 kWheelScale = 5;

namespace
{
struct Device
{
    bool mIsConnected = false;
    bool mHasShapes = false; // on its buttons
    u32 mCount = 0;
    f32 mValues[kKeyboardMouseValueCount] = {};
    f32 mPrevious[kKeyboardMouseValueCount] = {}; // of the frame before
};
}

static Device sDevices[kInputDeviceCount];
static bool sPadInUse = false;
static bool sIsPadLost = false;

// The mouse
static bool sWantCapture = true;
static bool sIsCaptured = false;
static bool sMenuPointerMode = false;
static bool sSharesMouse = false;
static bool sPointerFree = false;
static bool sCursorShown = true;
static bool sWasActive = false;

void InitInputDevices()
{
    ShutdownInputDevices();
    for (u32 device = 0; device < kInputDeviceCount; ++device)
    {
        sDevices[device].mCount = kPadValueCount;
    }
    sDevices[kKeyboardMouse].mCount = kKeyboardMouseValueCount;
    sDevices[kKeyboardMouse].mIsConnected = true;
    sWantCapture = !IsDebuggerAttached(); // a program that stands at a breakpoint would keep the mouse
    sPointerFree = !sWantCapture;
    InitActionMaps();
}

void ShutdownInputDevices()
{
    if (Window *window = GetWindow())
    {
        window->CaptureMouse(false);
        window->ShowCursor(true);
    }
    for (Device &device : sDevices)
    {
        device = {};
    }
    sPadInUse = sIsPadLost = false;
    sIsCaptured = false;
    sMenuPointerMode = false;
    sSharesMouse = false;
    sCursorShown = true;
    sWasActive = false;
}

static bool IsMovement(u32 device, u32 value)
{
    return device == kKeyboardMouse ? value >= kMouseUp && value <= kMouseRight : value >= kPadLeftStickUp;
}

f32 GetDeviceThreshold(u32 device, u32 value)
{
    if (device == kKeyboardMouse || device >= kInputDeviceCount || value >= kPadValueCount)
    {
        return 0;
    }
    if (value >= kPadLeftStickUp)
    {
        return value >= kPadRightStickUp ? 0.265f : 0.24f;
    }
    return value == kPadLeftTrigger || value == kPadRightTrigger ? 0.118f : 0;
}

u32 GetDeviceValueCount(u32 device)
{
    return device < kInputDeviceCount ? sDevices[device].mCount : 0;
}

f32 GetDeviceValue(u32 device, u32 value)
{
    return value < GetDeviceValueCount(device) ? sDevices[device].mValues[value] : 0;
}

bool IsInputButtonHeld(u32 device, u32 value)
{
    return GetDeviceValue(device, value) > GetDeviceThreshold(device, value);
}

bool IsInputButtonDown(u32 device, u32 value)
{
    return value < GetDeviceValueCount(device) && IsInputButtonHeld(device, value) &&
           sDevices[device].mPrevious[value] <= GetDeviceThreshold(device, value);
}

f32 GetDeviceAxis(u32 device, u32 positive, u32 negative)
{
    return GetDeviceValue(device, positive) - GetDeviceValue(device, negative);
}

f32 GetCrossAxisValue(u32 device, u32 value)
{
    if (device >= kInputDeviceCount || !IsMovement(device, value))
    {
        return 0;
    }
    // Each axis has its two halves side by side, and the two axes follow each other.
    const u32 first = device == kKeyboardMouse ? u32(kMouseUp) : u32(kPadLeftStickUp);
    const u32 cross = first + (((value - first) & ~1u) ^ 2);
    return GetDeviceAxis(device, cross, cross + 1);
}

static bool IsAnyButton(bool (*is)(u32 device, u32 value), u32 device, bool includeMovement)
{
    for (u32 value = 0; value < GetDeviceValueCount(device); ++value)
    {
        if (is(device, value) && (includeMovement || !IsMovement(device, value)))
        {
            return true;
        }
    }
    return false;
}

bool AnyDown(u32 device, bool includeMovement)
{
    return IsAnyButton(IsInputButtonHeld, device, includeMovement);
}

bool AnyPressed(u32 device, bool includeMovement)
{
    return IsAnyButton(IsInputButtonDown, device, includeMovement);
}

bool IsAnyDeviceInputActive(bool includeMovement)
{
    for (u32 device = 0; device < kInputDeviceCount; ++device)
    {
        if (AnyDown(device, includeMovement))
        {
            return true;
        }
    }
    return false;
}

bool AnyMouseButtonPressed()
{
    for (u32 button = kMouseButton1; button <= kMouseButton8; ++button)
    {
        const bool isButton = button <= kMouseButton5 || button >= kMouseButton6;
        if (isButton && IsInputButtonDown(kKeyboardMouse, button))
        {
            return true;
        }
    }
    return false;
}

bool AnySkipInputPressed()
{
    for (const u32 key : {u32(kKeyEscape), u32(kKeySpace), u32(kMouseButton1), u32(kKeyReturn)})
    {
        if (IsInputButtonDown(kKeyboardMouse, key))
        {
            return true;
        }
    }
    for (u32 device = kFirstPad; device < kInputDeviceCount; ++device)
    {
        if (IsInputButtonDown(device, kPadStart) || IsInputButtonDown(device, kPadA))
        {
            return true;
        }
    }
    return false;
}

bool IsPadInUse()
{
    return sPadInUse;
}

bool DoPadButtonsHaveShapes()
{
    return sDevices[kFirstPad].mHasShapes;
}

bool IsPadLost()
{
    return sIsPadLost;
}

bool IsPadConnected(u32 device)
{
    return device >= kFirstPad && device < kInputDeviceCount && sDevices[device].mIsConnected;
}

bool IsAnyPadConnected()
{
    for (u32 device = kFirstPad; device < kInputDeviceCount; ++device)
    {
        if (IsPadConnected(device))
        {
            return true;
        }
    }
    return false;
}

bool PrintIsControllerPluggedIn()
{
    return ConsolePrintLine(IsAnyPadConnected() ? u"1" : u"0");
}

static void PlaceCursorOverPointer()
{
    if (Window *window = GetWindow())
    {
        const ScreenRectangle place = GetPicturePlace();
        const PointerState &pointer = GetPointer();
        window->PlaceCursor(place.mX + static_cast<i32>(std::lround(pointer.mX * static_cast<f32>(place.mWidth))),
                            place.mY + static_cast<i32>(std::lround(pointer.mY * static_cast<f32>(place.mHeight))));
    }
}

void ShareMouseWithDesktop(bool share)
{
    sSharesMouse = share;
}

static bool IsMouseShared()
{
    return sSharesMouse && !IsFullScreen();
}

/// The mouse belongs to the game while it is played, and to the desktop otherwise.
static void UpdateCapture(Window &window)
{
    const bool capture = sWantCapture && !sMenuPointerMode && !IsMouseShared() && IsMainWindowActive();
    if (capture != sIsCaptured)
    {
        sIsCaptured = capture;
        window.CaptureMouse(capture);
        if (IsMouseShared() && IsMainWindowActive())
        {
            PlaceCursorOverPointer();
        }
    }
}

static void UpdateCursorShown(Window &window)
{
    i32 x = 0;
    i32 y = 0;
    const bool isAway = !IsMainWindowActive() || (!IsFullScreen() && !sIsCaptured && !window.GetCursor(x, y));
    const bool show = sMenuPointerMode || isAway;
    if (show != sCursorShown)
    {
        sCursorShown = show;
        window.ShowCursor(show);
    }
}

bool SetMenuPointerMode(bool isOn)
{
    const bool isNew = isOn != sMenuPointerMode;
    sMenuPointerMode = isOn;
    Window *window = GetWindow();
    if (isNew && window)
    {
        UpdateCapture(*window);
        if (isOn)
        {
            PlaceCursorOverPointer();
        }
    }
    return isOn;
}

static void PlacePointerUnderCursor(const Window &window)
{
    i32 x = 0;
    i32 y = 0;
    i32 width = 0;
    i32 height = 0;
    window.GetCursor(x, y);
    GetRenderSize(width, height);
    const ScreenRectangle place = GetPicturePlace();
    SetPointerPosition(static_cast<f32>(x - place.mX) * static_cast<f32>(width) / static_cast<f32>(place.mWidth),
                       static_cast<f32>(y - place.mY) * static_cast<f32>(height) / static_cast<f32>(place.mHeight));
}

/// Moves the pointer as far as the desktop's cursor would move, however large the picture is shown.
static void MovePointerWithMouse(const Window &window, const MouseInput &mouse)
{
    i32 width = 0;
    i32 height = 0;
    GetRenderSize(width, height);
    const f32 scale =
        window.GetStatus().mDensity * static_cast<f32>(width) / static_cast<f32>(GetPicturePlace().mWidth);
    MovePointerBy(static_cast<f32>(mouse.mMoveX) * scale, static_cast<f32>(mouse.mMoveY) * scale);
}

/// The pointer follows the cursor, unless the program or a movement of the mouse has placed it.
static void FollowCursor(const Window &window, const MouseInput &mouse)
{
    const PointerState &pointer = GetPointer();
    if (pointer.mIsPlaced)
    {
        PlaceCursorOverPointer();
        GetPointer().mIsPlaced = false;
    }
    else if (IsMouseShared())
    {
        // A cursor that merely lies over the window must not take the focus from the keys.
        if (mouse.mMoveX != 0 || mouse.mMoveY != 0 || mouse.mButtons != 0)
        {
            PlacePointerUnderCursor(window);
        }
    }
    else if (pointer.mIsRelative)
    {
        MovePointerWithMouse(window, mouse);
    }
    else
    {
        PlacePointerUnderCursor(window);
    }
}

static void UpdatePointer(Window &window, const MouseInput &mouse)
{
    if (sMenuPointerMode || IsMouseShared() || (!sWantCapture && !sPointerFree))
    {
        FollowCursor(window, mouse);
        return;
    }
    MovePointerWithMouse(window, mouse);
    if (sPointerFree)
    {
        const WindowStatus status = window.GetStatus();
        window.PlaceCursor(status.mWidth / 2, status.mHeight / 2);
    }
}

/// Stores a signed value as two unsigned ones.
static void SetAxis(Device &device, u32 positive, u32 negative, f32 value)
{
    device.mValues[positive] = value > 0 ? value : 0;
    device.mValues[negative] = value < 0 ? -value : 0;
}

static void UpdateMouseValues(const MouseInput &mouse)
{
    Device &device = sDevices[kKeyboardMouse];
    for (u32 button = 0; button < 8; ++button)
    {
        const u32 value = button < 5 ? kMouseButton1 + button : kMouseButton6 + button - 5;
        device.mValues[value] = (mouse.mButtons >> button & 1) != 0 ? 1 : 0;
    }
    device.mValues[kMouseDoubleClickLeft] = mouse.mDoubleClickLeft ? 1 : 0;
    device.mValues[kMouseDoubleClickRight] = mouse.mDoubleClickRight ? 1 : 0;

    // Speeds, so that turning doesn't depend on the frame rate.
    const f32 perSecond = gFrameTimer.mFrameTime > 0 ? 1 / gFrameTimer.mFrameTime : 0;
    const f32 wheel = kWheelScale * static_cast<f32>(mouse.mWheel) * perSecond;
    SetAxis(device, kMouseWheelForward, kMouseWheelBack, wheel > 1 ? 1 : wheel < -1 ? -1 : wheel);
    SetAxis(device, kMouseUp, kMouseDown, -kMouseSensitivity * static_cast<f32>(mouse.mMoveY) * perSecond);
    SetAxis(device, kMouseLeft, kMouseRight, -kMouseSensitivity * static_cast<f32>(mouse.mMoveX) * perSecond);
}

static void UpdateKeyValues()
{
    f32 *values = sDevices[kKeyboardMouse].mValues;
    for (u32 key = 1; key < kKeyCount; ++key)
    {
        if (values[key] > 0 && !IsKeyDown(key))
        {
            values[key] = 0;
        }
    }

    // From the presses, not from what is held now: a tap may be over before the frame begins.
    const Span<const KeyPress> presses = TakeFrameKeyPresses();
    bool hasRightAlt = false;
    for (const KeyPress &press : presses)
    {
        hasRightAlt |= press.mKey == kKeyRightAlt;
    }
    for (const KeyPress &press : presses)
    {
        // Some keyboards send a left Control along with the right Alt key.
        const bool isFake = hasRightAlt && (press.mKey == kKeyLeftControl || press.mKey == kKeyControl);
        values[press.mKey] = isFake ? values[press.mKey] : 1;
    }
}

static void UpdateKeyboardMouse()
{
    Window *window = GetWindow();
    MouseInput mouse = TakeMouseInput();
    const bool isActive = window && IsMainWindowActive();
    if (!isActive || !sWasActive)
    {
        // The click and the movement that brought the window to the front are not meant for the game.
        mouse = {};
    }
    sWasActive = isActive;
    if (window)
    {
        UpdateCapture(*window);
        UpdateCursorShown(*window);
    }
    if (!isActive)
    {
        std::memset(sDevices[kKeyboardMouse].mValues, 0, sizeof(sDevices[kKeyboardMouse].mValues));
        return;
    }
    UpdateKeyValues();
    UpdatePointer(*window, mouse);
    UpdateMouseValues(mouse);
}

/// Returns -1 to 1, exact at both ends.
static f32 GetStickPosition(i16 value)
{
    return static_cast<f32>(value) / (value < 0 ? 32768.0f : 32767.0f);
}

static void UpdatePad(u32 number)
{
    Device &device = sDevices[number];
    PadState state;
    device.mIsConnected = ReadPad(number - kFirstPad, state);
    device.mHasShapes = state.mHasShapes;
    std::memset(device.mValues, 0, sizeof(device.mValues));
    if (!device.mIsConnected || !IsMainWindowActive())
    {
        return;
    }
    for (u32 button = 0; button < kPadLeftStickUp; ++button)
    {
        device.mValues[button] = (state.mButtons >> button & 1) != 0 ? 1 : 0;
    }
    // One direction at a time, so that a thumb that slips doesn't choose two things.
    bool hasDirection = false;
    for (const u32 direction : {kPadLeft, kPadRight, kPadUp, kPadDown})
    {
        device.mValues[direction] = hasDirection ? 0 : device.mValues[direction];
        hasDirection |= device.mValues[direction] > 0;
    }
    device.mValues[kPadLeftTrigger] = static_cast<f32>(state.mLeftTrigger) / 255;
    device.mValues[kPadRightTrigger] = static_cast<f32>(state.mRightTrigger) / 255;
    SetAxis(device, kPadLeftStickUp, kPadLeftStickDown, GetStickPosition(state.mLeftY));
    SetAxis(device, kPadLeftStickRight, kPadLeftStickLeft, GetStickPosition(state.mLeftX));
    SetAxis(device, kPadRightStickUp, kPadRightStickDown, GetStickPosition(state.mRightY));
    SetAxis(device, kPadRightStickRight, kPadRightStickLeft, GetStickPosition(state.mRightX));
}

/// Games and menus listen to the first pad alone: while nobody touches it, whichever is pressed becomes that.
static void FollowTakenPad()
{
    for (u32 pad = kFirstPad + 1; pad < kInputDeviceCount; ++pad)
    {
        if (AnyPressed(pad, false) && !AnyDown(kFirstPad, true))
        {
            ExchangePads(0, pad - kFirstPad);
            std::swap(sDevices[kFirstPad], sDevices[pad]);
        }
    }
}

void UpdateInputDevices()
{
    SetPointerClicked(false);
    if (sDevices[kKeyboardMouse].mCount == 0)
    {
        return;
    }
    for (Device &device : sDevices)
    {
        std::memcpy(device.mPrevious, device.mValues, sizeof(device.mValues));
    }
    UpdateKeyboardMouse();
    const bool hadFirstPad = IsPadConnected(kFirstPad);
    for (u32 pad = kFirstPad; pad < kInputDeviceCount; ++pad)
    {
        UpdatePad(pad);
    }
    const bool isFirstPadGone = hadFirstPad && !IsPadConnected(kFirstPad);
    FollowTakenPad();
    for (u32 device = 0; device < kInputDeviceCount; ++device)
    {
        if (AnyDown(device, true))
        {
            sPadInUse = device != kKeyboardMouse;
            sIsPadLost = false;
        }
    }
    if (sPadInUse && (isFirstPadGone || !IsAnyPadConnected()))
    {
        sPadInUse = false;
        sIsPadLost = true;
    }
}
}
