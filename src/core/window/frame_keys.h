#pragma once

#include "core/types.h"

// What was typed since the last frame. The message pump empties both lists, then fills them.
//
// Main thread.

namespace Kovra
{
/// A key that went down or repeats while held.
struct KeyPress
{
    u8 mKey = 0;             // KeyCode
    char16_t mCharacter = 0; // without Shift, letters as capitals; see KeyCodeToPrivateChar for keys without one
};

/// Typed text in UTF-16, with Shift, dead keys and input methods applied. Backspace is 8, Tab 9, Return 13, Escape 27.
/// The address never changes.
Span<const char16_t> GetFrameCharacters();

Span<const KeyPress> GetFrameKeyPresses();

/// Held right now, by KeyCode. False for all keys while the window hasn't the focus.
bool IsKeyDown(u32 key);

/// The character that the current keyboard layout has on a key, without Shift and with letters as capitals. 0 for none,
/// and for the keypad. A plain lookup: nothing to cache, and right at once when the player changes the layout.
char16_t GetVirtualKeyChar(u32 key);

/// Characters from U+E000 to U+E02A stand for keys without one: Pause, Page Up, Page Down, End, Home, Left, Up, Right,
/// Down, Insert, Delete, keypad 0 to 9, * + (U+E017 is unused) - . /, F1 to F16. 0 for other keys.
char16_t KeyCodeToPrivateChar(u32 key);

/// For the pump, and for code that plays keys back. Both ignore what the lists can't hold: 100 characters, 16 keys.
void RecordCharacter(char16_t character);
void RecordKeyPress(u32 key);

void ClearFrameInput();

/// For the keyboard device: each press is handed out once. The lists above stay as they are.
Span<const KeyPress> TakeFrameKeyPresses();
}
