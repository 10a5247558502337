#pragma once

#include "core/types.h"

// Keys, mouse and typed text, as reported by the desktop. Keys and buttons are tracked by events and released when the
// window loses the focus, so none can get stuck.
//
// Main thread.

namespace Kovra
{
struct WindowMessage
{
    enum class Kind : u8
    {
        Close,      // the user wants to close the program
        EndSession, // the system will end the program
        KeyDown,
        Character,
    };

    Kind mKind = Kind::Close;
    bool mRepeat = false; // KeyDown: repeated, because the key is held
    u32 mValue = 0;       // KeyCode or UTF-16 character
};

/// Passes on all events since the last call, in order. Never waits.
void PumpWindow(void (*handler)(const WindowMessage &message));

/// Indexed by KeyCode; the state at the message that is being handled.
bool IsKeyHeld(u32 key);

/// Returns a key's character in the current layout: see GetVirtualKeyChar.
char16_t GetKeyLabel(u32 key);

/// Mouse input since the last call.
struct MouseInput
{
    i32 mMoveX = 0;
    i32 mMoveY = 0;   // positive: down
    i32 mWheel = 0;   // positive: forward, 120 per notch
    u32 mButtons = 0; // left, right, middle, up to five more; set if held now or pressed since the last call
    bool mDoubleClickLeft = false;
    bool mDoubleClickRight = false;
};

MouseInput TakeMouseInput();
}
