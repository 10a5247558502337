#pragma once

#include "core/types.h"

// Keys, mouse and typed text, as the desktop reports them. Keys and buttons are counted from events and let go when the
// window loses the focus, so none can stay down.
//
// Main thread.

namespace Kovra
{
struct WindowMessage
{
    enum class Kind : u8
    {
        Close,      // the user wants the program to end
        EndSession, // the system will end it
        KeyDown,
        Character,
    };

    Kind mKind = Kind::Close;
    bool mRepeat = false; // KeyDown: held long enough to repeat
    u32 mValue = 0;       // KeyCode or UTF-16 character
};

/// Hands over what happened since the last call, in order. Never waits.
void PumpWindow(void (*handler)(const WindowMessage &message));

/// By KeyCode, as of the message that is being handled.
bool IsKeyHeld(u32 key);

/// The character on a key in the current layout: see GetVirtualKeyChar.
char16_t GetKeyLabel(u32 key);

/// What the mouse did since the last call.
struct MouseInput
{
    i32 mMoveX = 0;
    i32 mMoveY = 0;   // down
    i32 mWheel = 0;   // forward, 120 a notch
    u32 mButtons = 0; // bit 0 is the left one, then right, middle, and up to five more: down now or pressed in between
    bool mDoubleClickLeft = false;
    bool mDoubleClickRight = false;
};

MouseInput TakeMouseInput();
}
