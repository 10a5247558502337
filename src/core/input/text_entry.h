#pragma once

// Typed text: the keys typed in this frame, and text editing with a caret. Used by the console's line and the text
// fields of the GUI.
//
// A key is a UTF-16 character, or a private one from KeyCodeToPrivateChar if the key has no character.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
enum ModifierKeys : u32
{
    kAnyShift = 0x001,
    kLeftShift = 0x002,
    kRightShift = 0x004,
    kAnyControl = 0x008,
    kLeftControl = 0x010,
    kRightControl = 0x020,
    kAnyAlt = 0x040,
    kLeftAlt = 0x080,
    kRightAlt = 0x100,
    kAllModifiers = 0x1ff
};

/// Editing keys without a character, as KeyCodeToPrivateChar returns them.
enum PrivateKey : char16_t
{
    kPrivatePageUp = 0xe001,
    kPrivatePageDown = 0xe002,
    kPrivateEnd = 0xe003,
    kPrivateHome = 0xe004,
    kPrivateLeft = 0xe005,
    kPrivateUp = 0xe006,
    kPrivateRight = 0xe007,
    kPrivateDown = 0xe008,
    kPrivateDelete = 0xe00a,
    kPrivatePad0 = 0xe00b,
    kPrivatePad9 = 0xe014,
    kPrivateLast = 0xe02a
};

/// True if exactly the required modifiers out of those in the mask are held. Mask 0 ignores all others.
bool ModifiersMatch(u32 required, u32 mask);

/// True if a key with this character went down in this frame. Ignores letter case.
bool IsKeyTyped(char16_t character, u32 requiredModifiers = 0, u32 modifierMask = 0);
bool IsConsoleCharacterTyped();

/// Returns the key with this character on the current keyboard layout, except the numeric keypad. 0 if there is none.
u32 FindKeyForCharacter(char16_t character);

/// A text that is edited in its owner's buffer. A caret at or beyond the buffer's end selects the whole text, which the
/// next typed character replaces.
struct EditedText
{
    char16_t *mText;
    u32 mSize; // with the terminator
    u32 *mCaret;
};

/// Gets each key first and returns true to keep it from the text.
using EditKeyHandler = bool (*)(char16_t key);

void ApplyEditKey(const EditedText &text, char16_t key);
void EditLine(const EditedText &text, EditKeyHandler handler, Span<const char16_t> keys);

/// Applies the keys typed in this frame. The arrows, Home, End, Delete and the page keys act once for each press.
void EditLineFromKeyboard(const EditedText &text, EditKeyHandler handler);

/// Starts typing into a field of the GUI. Only one can be active; its buffer and caret must stay valid until the end.
void BeginTextEntry(char16_t *text, u32 maximumLength, u32 *caret, bool replace);
void EndTextEntry();
bool IsTextEntryActive();

enum class TextEntryResult : u8
{
    Going,
    Confirmed,
    Cancelled
};

/// Once a frame, by the field's owner. Return confirms, Escape or an open console cancels; either ends the entry.
TextEntryResult UpdateTextEntry();
}
