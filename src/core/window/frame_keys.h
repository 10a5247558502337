#pragma once

#include "core/types.h"

// Keys typed since the last frame. The message pump empties both lists, then fills them.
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

/// True while the key is held, by KeyCode. False for all keys while the window doesn't have the focus.
bool IsKeyDown(u32 key);

/// Returns a key's character on the current keyboard layout, without Shift and with letters as capitals. 0 for none and
/// for the keypad. No need to cache it: it is a plain lookup, and follows a change of the layout at once.
char16_t GetVirtualKeyChar(u32 key);

/// Returns a character from U+E000 to U+E02A for keys without one: Pause, Page Up, Page Down, End, Home, Left, Up,
/// Right, Down, Insert, Delete, keypad 0 to 9, * + (U+E017 is unused) - . /, F1 to F16. 0 for other keys.
char16_t KeyCodeToPrivateChar(u32 key);

/// For the pump, and for code that replays keys. Both ignore input that exceeds the lists: 100 characters, 16 keys.
void RecordCharacter(char16_t character);
void RecordKeyPress(u32 key);

void ClearFrameInput();

/// For the keyboard device: returns each press only once. Doesn't change the lists above.
Span<const KeyPress> TakeFrameKeyPresses();
}
