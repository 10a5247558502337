#include "platform/window/pads.h"

#include "core/input/key_codes.h"
#include "platform/window/desktop.h"

#include <SDL.h>

#include <utility>

namespace Kovra
{
// A motor is told to run a little longer than until it is told again, so it stops when the program hangs.
static constexpr u32 kRumbleTime = 1000;
static constexpr u32 kRumbleRenewal = 500;

namespace
{
struct Pad
{
    SDL_GameController *mController = nullptr;
    SDL_JoystickID mId = -1;
    u16 mLow = 0;
    u16 mHigh = 0;
    u32 mRumbleStart = 0;
};
}

static Pad sPads[kPadCount];

static void ClosePad(Pad &pad)
{
    if (pad.mController != nullptr)
    {
        SDL_GameControllerClose(pad.mController);
        pad = {};
    }
}

static void OpenPad(i32 device)
{
    for (Pad &pad : sPads)
    {
        if (pad.mController == nullptr)
        {
            pad = {SDL_GameControllerOpen(device), SDL_JoystickGetDeviceInstanceID(device)};
            return;
        }
    }
}

void HandlePadEvent(const SDL_Event &event)
{
    if (event.type == SDL_CONTROLLERDEVICEADDED)
    {
        OpenPad(event.cdevice.which);
        return;
    }
    for (Pad &pad : sPads)
    {
        if (pad.mId == event.cdevice.which)
        {
            ClosePad(pad);
        }
    }
}

void ClosePads()
{
    for (Pad &pad : sPads)
    {
        ClosePad(pad);
    }
}

bool ReadPad(u32 pad, PadState &outState)
{
    static constexpr struct
    {
        SDL_GameControllerButton mButton;
        PadCode mCode;
    } kButtons[] = {
        {SDL_CONTROLLER_BUTTON_A, kPadA},
        {SDL_CONTROLLER_BUTTON_B, kPadB},
        {SDL_CONTROLLER_BUTTON_X, kPadX},
        {SDL_CONTROLLER_BUTTON_Y, kPadY},
        {SDL_CONTROLLER_BUTTON_DPAD_UP, kPadUp},
        {SDL_CONTROLLER_BUTTON_DPAD_DOWN, kPadDown},
        {SDL_CONTROLLER_BUTTON_DPAD_LEFT, kPadLeft},
        {SDL_CONTROLLER_BUTTON_DPAD_RIGHT, kPadRight},
        {SDL_CONTROLLER_BUTTON_START, kPadStart},
        {SDL_CONTROLLER_BUTTON_BACK, kPadBack},
        {SDL_CONTROLLER_BUTTON_LEFTSHOULDER, kPadLeftShoulder},
        {SDL_CONTROLLER_BUTTON_LEFTSTICK, kPadLeftStick},
        {SDL_CONTROLLER_BUTTON_RIGHTSHOULDER, kPadRightShoulder},
        {SDL_CONTROLLER_BUTTON_RIGHTSTICK, kPadRightStick},
    };

    SDL_GameController *controller = pad < kPadCount ? sPads[pad].mController : nullptr;
    if (controller == nullptr)
    {
        return false;
    }
    outState = {};
    for (const auto &button : kButtons)
    {
        outState.mButtons |= SDL_GameControllerGetButton(controller, button.mButton) != 0 ? 1u << button.mCode : 0;
    }
    const auto axis = [controller](SDL_GameControllerAxis which)
    { return SDL_GameControllerGetAxis(controller, which); };
    outState.mLeftTrigger = static_cast<u8>(axis(SDL_CONTROLLER_AXIS_TRIGGERLEFT) >> 7);
    outState.mRightTrigger = static_cast<u8>(axis(SDL_CONTROLLER_AXIS_TRIGGERRIGHT) >> 7);
    outState.mLeftX = axis(SDL_CONTROLLER_AXIS_LEFTX);
    outState.mRightX = axis(SDL_CONTROLLER_AXIS_RIGHTX);
    // SDL's vertical axes are positive downwards. The complement is exact at both ends.
    outState.mLeftY = static_cast<i16>(~axis(SDL_CONTROLLER_AXIS_LEFTY));
    outState.mRightY = static_cast<i16>(~axis(SDL_CONTROLLER_AXIS_RIGHTY));
    const SDL_GameControllerType type = SDL_GameControllerGetType(controller);
    outState.mHasShapes =
        type == SDL_CONTROLLER_TYPE_PS3 || type == SDL_CONTROLLER_TYPE_PS4 || type == SDL_CONTROLLER_TYPE_PS5;
    return true;
}

static void StartRumble(Pad &pad)
{
    pad.mRumbleStart = SDL_GetTicks();
    SDL_GameControllerRumble(pad.mController, pad.mLow, pad.mHigh, kRumbleTime);
}

void SetPadRumble(u32 pad, u16 low, u16 high)
{
    if (pad >= kPadCount || sPads[pad].mController == nullptr)
    {
        return;
    }
    Pad &target = sPads[pad];
    if (target.mLow != low || target.mHigh != high)
    {
        target.mLow = low;
        target.mHigh = high;
        StartRumble(target);
    }
}

void ExchangePads(u32 first, u32 second)
{
    SetPadRumble(first, 0, 0);
    SetPadRumble(second, 0, 0);
    std::swap(sPads[first], sPads[second]);
}

void RenewPadRumble()
{
    for (Pad &pad : sPads)
    {
        if ((pad.mLow | pad.mHigh) != 0 && SDL_GetTicks() - pad.mRumbleStart >= kRumbleRenewal)
        {
            StartRumble(pad);
        }
    }
}
}
