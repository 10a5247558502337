#include "platform/window/window_input.h"

#include "core/input/key_codes.h"
#include "core/text/utf8.h"
#include "platform/window/desktop.h"
#include "platform/window/key_table.h"

#include <SDL_events.h>

namespace Kovra
{
static KeyTable sKeys;
static u8 sHeldPlaces[kScanCodeCount];  // the code that a held place had when it went down
static u8 sHeldCounts[kKeyCount];       // places held, by code
static u32 sButtons = 0;                // of the mouse, held
static WindowMessage sControlCharacter; // not handed over yet; without a value, there is none
static MouseInput sMouse;               // since it was last taken
static bool sIsCursorExpected = false;
static i32 sExpectedX = 0;
static i32 sExpectedY = 0;

void ReadKeyboardLayout()
{
    BuildKeyTable(sKeys,
                  [](u32 scanCode) -> i32 { return SDL_GetKeyFromScancode(static_cast<SDL_Scancode>(scanCode)); });
}

u32 FindScanCode(u32 key)
{
    for (u32 scanCode = 1; scanCode < kScanCodeCount; ++scanCode)
    {
        if (sKeys.mCodes[scanCode] == key)
        {
            return scanCode;
        }
    }
    return 0;
}

bool IsKeyHeld(u32 key)
{
    switch (key)
    {
    case kKeyShift:
        return IsKeyHeld(kKeyLeftShift) || IsKeyHeld(kKeyRightShift);
    case kKeyControl:
        return IsKeyHeld(kKeyLeftControl) || IsKeyHeld(kKeyRightControl);
    case kKeyAlt:
        return IsKeyHeld(kKeyLeftAlt) || IsKeyHeld(kKeyRightAlt);
    default:
        return key < kKeyCount && sHeldCounts[key] != 0;
    }
}

char16_t GetKeyLabel(u32 key)
{
    return key < kKeyCount ? sKeys.mLabels[key] : 0;
}

static void ReleasePlace(u32 scanCode)
{
    if (sHeldPlaces[scanCode] != 0)
    {
        --sHeldCounts[sHeldPlaces[scanCode]];
        sHeldPlaces[scanCode] = 0;
    }
}

void ReleaseAllKeys()
{
    for (u32 scanCode = 0; scanCode < kScanCodeCount; ++scanCode)
    {
        ReleasePlace(scanCode);
    }
    sButtons = 0;
    sMouse = {};
}

/// Returns true for keys that type a character but send no text.
static bool TypesControlCharacter(u32 key)
{
    if (IsKeyHeld(kKeyAlt))
    {
        return false;
    }
    return key == kKeyBackspace || key == kKeyReturn || key == kKeyEscape ||
           (key == kKeyTab && !IsKeyHeld(kKeyControl));
}

/// Return, Escape and others may end a word that the player composes with an input method. The word arrives after the
/// key, but belongs before it. So the key's own character waits for the next key or the end of the pump.
static void HandOverControlCharacter(void (*handler)(const WindowMessage &))
{
    if (sControlCharacter.mValue != 0)
    {
        handler(sControlCharacter);
        sControlCharacter = {};
    }
}

static void HandleKey(const SDL_KeyboardEvent &event, void (*handler)(const WindowMessage &))
{
    const u32 scanCode = event.keysym.scancode;
    if (scanCode >= kScanCodeCount)
    {
        return;
    }
    if (event.type == SDL_KEYUP)
    {
        ReleasePlace(scanCode);
        return;
    }

    HandOverControlCharacter(handler);
    u32 key = sHeldPlaces[scanCode];
    if (key == 0)
    {
        key = sKeys.mCodes[scanCode];
        if ((event.keysym.mod & KMOD_NUM) == 0)
        {
            key = GetKeypadCursorKey(key);
        }
        if (key == 0)
        {
            return;
        }
        sHeldPlaces[scanCode] = static_cast<u8>(key);
        ++sHeldCounts[key];
    }
    handler({WindowMessage::Kind::KeyDown, event.repeat != 0, key});
    if (TypesControlCharacter(key))
    {
        sControlCharacter = {WindowMessage::Kind::Character, event.repeat != 0, key};
    }
}

static void HandleText(const char *text, void (*handler)(const WindowMessage &))
{
    // Control and Alt make commands of the keys. The right Alt key types characters on many keyboards.
    const bool isCommand = IsKeyHeld(kKeyControl) || IsKeyHeld(kKeyLeftAlt);
    if (isCommand && !IsKeyHeld(kKeyRightAlt))
    {
        return;
    }
    while (const u32 character = TakeUtf8Character(text))
    {
        if (character <= 0xffff)
        {
            handler({WindowMessage::Kind::Character, false, character});
        }
    }
}

void ExpectCursorAt(i32 x, i32 y)
{
    sIsCursorExpected = true;
    sExpectedX = x;
    sExpectedY = y;
}

static void HandleMotion(const SDL_MouseMotionEvent &event)
{
    if (sIsCursorExpected && event.x == sExpectedX && event.y == sExpectedY)
    {
        sIsCursorExpected = false;
        return;
    }
    sMouse.mMoveX += event.xrel;
    sMouse.mMoveY += event.yrel;
}

static void HandleButton(const SDL_MouseButtonEvent &event)
{
    // The right one comes before the middle one here.
    const u32 number = event.button == SDL_BUTTON_RIGHT ? 1 : event.button == SDL_BUTTON_MIDDLE ? 2 : event.button - 1;
    if (number >= 8)
    {
        return;
    }
    if (event.type == SDL_MOUSEBUTTONUP)
    {
        sButtons &= ~(1u << number);
        return;
    }
    sButtons |= 1u << number;
    sMouse.mButtons |= 1u << number;
    // A fourth click in a row is again the second of a pair.
    if (event.clicks != 0 && event.clicks % 2 == 0)
    {
        sMouse.mDoubleClickLeft |= number == 0;
        sMouse.mDoubleClickRight |= number == 1;
    }
}

static void HandleEvent(const SDL_Event &event, void (*handler)(const WindowMessage &))
{
    switch (event.type)
    {
    case SDL_QUIT: // also for a signal to end
        handler({WindowMessage::Kind::Close});
        break;
    case SDL_APP_TERMINATING:
        handler({WindowMessage::Kind::EndSession});
        break;
    case SDL_WINDOWEVENT:
        if (event.window.event == SDL_WINDOWEVENT_CLOSE)
        {
            handler({WindowMessage::Kind::Close});
        }
        else if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST)
        {
            ReleaseAllKeys();
        }
        break;
    case SDL_KEYMAPCHANGED:
        ReadKeyboardLayout();
        break;
    case SDL_KEYDOWN:
    case SDL_KEYUP:
        HandleKey(event.key, handler);
        break;
    case SDL_TEXTINPUT:
        HandleText(event.text.text, handler);
        break;
    case SDL_MOUSEMOTION:
        HandleMotion(event.motion);
        break;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
        HandleButton(event.button);
        break;
    case SDL_MOUSEWHEEL:
        sMouse.mWheel += event.wheel.y * (event.wheel.direction == SDL_MOUSEWHEEL_FLIPPED ? -120 : 120);
        break;
    case SDL_CONTROLLERDEVICEADDED:
    case SDL_CONTROLLERDEVICEREMOVED:
        HandlePadEvent(event);
        break;
    default:
        break;
    }
}

void PumpWindow(void (*handler)(const WindowMessage &))
{
    if (IsDesktopSimulated())
    {
        StepSimulatedDesktop();
    }
    // Events that arrive meanwhile wait for the next call, so a flood of them can't hold the frame.
    SDL_PumpEvents();
    SDL_Event event;
    while (SDL_PeepEvents(&event, 1, SDL_GETEVENT, SDL_FIRSTEVENT, SDL_LASTEVENT) == 1)
    {
        HandleEvent(event, handler);
    }
    HandOverControlCharacter(handler);
    RenewPadRumble();
}

MouseInput TakeMouseInput()
{
    MouseInput input = sMouse;
    input.mButtons |= sButtons;
    sMouse = {};
    return input;
}
}
