#include "platform/window/scripted_input.h"

#include "core/input/key_codes.h"
#include "platform/window/desktop.h"

#include <SDL.h>

namespace Kovra
{
void FeedKey(u32 key, bool down, bool repeat)
{
    SDL_Event event = {};
    event.type = down ? SDL_KEYDOWN : SDL_KEYUP;
    event.key.state = down ? SDL_PRESSED : SDL_RELEASED;
    event.key.repeat = repeat;
    event.key.keysym.scancode = static_cast<SDL_Scancode>(FindScanCode(key));
    event.key.keysym.mod = KMOD_NUM;
    SDL_PushEvent(&event);
}

void FeedText(const char *utf8)
{
    SDL_Event event = {};
    event.type = SDL_TEXTINPUT;
    while (*utf8 != '\0')
    {
        // An event holds 31 bytes, and no character may be torn.
        utf8 += SDL_utf8strlcpy(event.text.text, utf8, sizeof(event.text.text));
        SDL_PushEvent(&event);
    }
}

void FeedMouseMotion(i32 x, i32 y)
{
    SDL_Event event = {};
    event.type = SDL_MOUSEMOTION;
    event.motion.xrel = x;
    event.motion.yrel = y;
    SDL_PushEvent(&event);

    SimulatedDesktop &desktop = GetSimulatedDesktop();
    if (!desktop.mMouseCaptured)
    {
        desktop.mCursorX += x;
        desktop.mCursorY += y;
    }
}

void FeedMouseButton(u32 button, bool down, u32 clicks)
{
    static constexpr u8 kButtons[] = {SDL_BUTTON_LEFT, SDL_BUTTON_RIGHT, SDL_BUTTON_MIDDLE};
    SDL_Event event = {};
    event.type = down ? SDL_MOUSEBUTTONDOWN : SDL_MOUSEBUTTONUP;
    event.button.button = button < 3 ? kButtons[button] : static_cast<u8>(button + 1);
    event.button.state = down ? SDL_PRESSED : SDL_RELEASED;
    event.button.clicks = static_cast<u8>(clicks);
    SDL_PushEvent(&event);
}

void FeedMouseWheel(i32 notches)
{
    SDL_Event event = {};
    event.type = SDL_MOUSEWHEEL;
    event.wheel.y = notches;
    SDL_PushEvent(&event);
}

void FeedClose()
{
    SDL_Event event = {};
    event.type = SDL_WINDOWEVENT;
    event.window.event = SDL_WINDOWEVENT_CLOSE;
    SDL_PushEvent(&event);
}

void FeedClipboard(const char *text)
{
    SDL_SetClipboardText(text);
}

static FedPadMotors sPadMotors;

FedPadMotors GetFedPadMotors()
{
    return sPadMotors;
}

static int TakeRumble(void *, Uint16 low, Uint16 high)
{
    sPadMotors = {low, high};
    return 0;
}

i32 PlugInPad()
{
    sPadMotors = {};
    SDL_VirtualJoystickDesc description = {};
    description.version = SDL_VIRTUAL_JOYSTICK_DESC_VERSION;
    description.type = SDL_JOYSTICK_TYPE_GAMECONTROLLER;
    description.naxes = SDL_CONTROLLER_AXIS_MAX;
    description.nbuttons = SDL_CONTROLLER_BUTTON_MAX;
    description.Rumble = TakeRumble;
    const i32 device = SDL_JoystickAttachVirtualEx(&description);
    SDL_Joystick *joystick = device >= 0 ? SDL_JoystickOpen(device) : nullptr;
    if (joystick == nullptr)
    {
        return -1;
    }
    const i32 handle = SDL_JoystickInstanceID(joystick);
    FeedPadValue(handle, kPadLeftTrigger, 0);
    FeedPadValue(handle, kPadRightTrigger, 0);
    return handle;
}

void PullOutPad(i32 handle)
{
    SDL_Joystick *joystick = SDL_JoystickFromInstanceID(handle);
    for (i32 device = 0; device < SDL_NumJoysticks(); ++device)
    {
        if (SDL_JoystickGetDeviceInstanceID(device) == handle)
        {
            SDL_JoystickDetachVirtual(device);
            SDL_JoystickClose(joystick);
            return;
        }
    }
}

static void FeedPadStick(SDL_Joystick *joystick, u32 half, f32 value)
{
    static constexpr SDL_GameControllerAxis kAxes[] = {
        SDL_CONTROLLER_AXIS_LEFTY, SDL_CONTROLLER_AXIS_LEFTX, SDL_CONTROLLER_AXIS_RIGHTY, SDL_CONTROLLER_AXIS_RIGHTX};
    // Up and left are the low ends.
    const f32 position = half % 2 == 0 ? value * -32768.0f : value * 32767.0f;
    SDL_JoystickSetVirtualAxis(joystick, kAxes[half / 2], static_cast<i16>(position));
}

void FeedPadValue(i32 handle, u32 code, f32 value)
{
    static constexpr i32 kButtons[] = {
        SDL_CONTROLLER_BUTTON_A,
        SDL_CONTROLLER_BUTTON_B,
        SDL_CONTROLLER_BUTTON_X,
        SDL_CONTROLLER_BUTTON_Y,
        SDL_CONTROLLER_BUTTON_DPAD_UP,
        SDL_CONTROLLER_BUTTON_DPAD_DOWN,
        SDL_CONTROLLER_BUTTON_DPAD_LEFT,
        SDL_CONTROLLER_BUTTON_DPAD_RIGHT,
        SDL_CONTROLLER_BUTTON_START,
        SDL_CONTROLLER_BUTTON_BACK,
        SDL_CONTROLLER_BUTTON_LEFTSHOULDER,
        SDL_CONTROLLER_BUTTON_INVALID,
        SDL_CONTROLLER_BUTTON_LEFTSTICK,
        SDL_CONTROLLER_BUTTON_RIGHTSHOULDER,
        SDL_CONTROLLER_BUTTON_INVALID,
        SDL_CONTROLLER_BUTTON_RIGHTSTICK,
    };

    SDL_Joystick *joystick = SDL_JoystickFromInstanceID(handle);
    if (code >= kPadLeftStickUp)
    {
        FeedPadStick(joystick, code - kPadLeftStickUp, value);
    }
    else if (code == kPadLeftTrigger || code == kPadRightTrigger)
    {
        // Triggers rest at the low end of their axis.
        const i32 axis = code == kPadLeftTrigger ? SDL_CONTROLLER_AXIS_TRIGGERLEFT : SDL_CONTROLLER_AXIS_TRIGGERRIGHT;
        SDL_JoystickSetVirtualAxis(joystick, axis, static_cast<i16>(value * 65535.0f - 32768.0f));
    }
    else
    {
        SDL_JoystickSetVirtualButton(joystick, kButtons[code], value > 0);
    }
}
}
