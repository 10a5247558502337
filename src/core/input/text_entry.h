#pragma once

// Typed text: what was typed in this frame, and editing a text with a caret from it. The console's line and the text
// fields of the GUI use it.
//
// A key is a UTF-16 character, or a private one from KeyCodeToPrivateChar for a key without a character.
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

/// Keys without a character that edit a text, as KeyCodeToPrivateChar gives them.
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

/// Whether of the modifiers in the mask just the required ones are held. Mask 0 only looks at the required ones.
bool ModifiersMatch(u32 required, u32 mask);

/// Whether a key with this character went down in this frame, in either letter case.
bool IsKeyTyped(char16_t character, u32 requiredModifiers = 0, u32 modifierMask = 0);
bool IsConsoleCharacterTyped();

/// The key that has the character on the current keyboard layout, but none of the keypad. 0 for none.
u32 FindKeyForCharacter(char16_t character);

/// A text that is edited in its owner's buffer. A caret at or behind the buffer's end means that the whole text is
/// selected: what is typed next replaces it.
struct EditedText
{
    char16_t *mText;
    u32 mSize; // with the terminator
    u32 *mCaret;
};

/// Sees each key first, and returns true to keep it from the text.
using EditKeyHandler = bool (*)(char16_t key);

void ApplyEditKey(const EditedText &text, char16_t key);
void EditLine(const EditedText &text, EditKeyHandler handler, Span<const char16_t> keys);

/// With what was typed in this frame. The arrows, Home, End, Delete and the page keys act once for each press.
void EditLineFromKeyboard(const EditedText &text, EditKeyHandler handler);

/// Typing into a field of the GUI. There is one at a time; its buffer and caret must live until the end.
void BeginTextEntry(char16_t *text, u32 maximumLength, u32 *caret, bool replace);
void EndTextEntry();
bool IsTextEntryActive();

enum class TextEntryResult : u8
{
    Going,
    Confirmed,
    Cancelled
};

/// Once a frame, for the field's owner. Return confirms, Escape or an open console cancels; the entry has then ended.
TextEntryResult UpdateTextEntry();
}
