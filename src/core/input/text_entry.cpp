/*
 * Edits text in its owner's buffer with the keys of the current frame, and runs the one field that
 * is being typed into. Keys without a character become private ones, so all keys take the same
 * path: first the handler, which may keep them, then ApplyEditKey, which changes buffer and caret.
 * A field goes from BeginTextEntry through an UpdateTextEntry in each frame to the one that
 * confirms or cancels it.
 */
#include "core/input/text_entry.h"

#include "core/console/panel.h"
#include "core/input/devices.h"
#include "core/input/key_codes.h"
#include "core/text/wide_text.h"
#include "core/time/frame_timer.h"
#include "core/window/frame_keys.h"

#include <cstring>

namespace Kovra
{
static u32 GetHeldModifiers()
{
    static constexpr u8 kKeys[] = {
        kKeyLeftShift, kKeyRightShift, kKeyLeftControl, kKeyRightControl, kKeyLeftAlt, kKeyRightAlt};
    // In the order of kKeys. Each key sets the flag of its side and the common one, so left Shift
    // gives 0x003.
    static constexpr u32 kFlags[] = {kAnyShift | kLeftShift,
                                     kAnyShift | kRightShift,
                                     kAnyControl | kLeftControl,
                                     kAnyControl | kRightControl,
                                     kAnyAlt | kLeftAlt,
                                     kAnyAlt | kRightAlt};
    u32 held = 0;
    for (u32 index = 0; index < sizeof(kKeys); ++index)
    {
        held |= IsKeyDown(kKeys[index]) ? kFlags[index] : 0;
    }
    return held;
}

bool ModifiersMatch(u32 required, u32 mask)
{
    // With mask 0, kAnyShift matches whatever else is held. With kAllModifiers it never matches
    // alone, because a held Shift sets the flag of its side too; ask for kAnyShift | kLeftShift
    // there.
    mask = mask ? mask : required;
    return required <= kAllModifiers && mask <= kAllModifiers && (GetHeldModifiers() & mask) == required;
}

static char16_t LowerCase(char16_t c)
{
    return c >= 'A' && c <= 'Z' ? static_cast<char16_t>(c - 'A' + 'a') : c;
}

bool IsKeyTyped(char16_t character, u32 requiredModifiers, u32 modifierMask)
{
    for (const KeyPress &press : GetFrameKeyPresses())
    {
        if (LowerCase(press.mCharacter) == LowerCase(character))
        {
            // The first press with the character decides. The modifiers are the ones held now; the
            // press doesn't record its own.
            return ModifiersMatch(requiredModifiers, modifierMask);
        }
    }
    return false;
}

bool IsConsoleCharacterTyped()
{
    return IsKeyTyped('`');
}

u32 FindKeyForCharacter(char16_t character)
{
    for (u32 key = 1; key < kKeyCount; ++key)
    {
        // Covers the keypad's operators as well as its digits, up to kKeyPadDivide, 0x6f, so '/'
        // is only found elsewhere. The search starts at 1 because 0 means no key.
        const bool isOnKeypad = key >= kKeyPad0 && key < kKeyF1;
        if (!isOnKeypad && LowerCase(GetVirtualKeyChar(key)) == LowerCase(character))
        {
            return key;
        }
    }
    return 0;
}

static void RemoveCharacter(char16_t *text, u32 index, u32 length)
{
    // The count includes the terminator: taking 'b' out of "abc" moves two characters, 'c' and the
    // zero.
    std::memmove(text + index, text + index + 1, (length - index) * sizeof(char16_t));
}

static void InsertCharacter(const EditedText &text, u32 &caret, u32 length, char16_t character)
{
    // Needs room for the character and the terminator. A buffer of 4 takes a third character but
    // drops a fourth, as 3 + 2 > 4.
    if (length + 2 > text.mSize)
    {
        return;
    }
    std::memmove(text.mText + caret + 1, text.mText + caret, (length - caret + 1) * sizeof(char16_t));
    text.mText[caret++] = character;
}

/// Returns the character that a key inserts, or 0 if it inserts none.
static char16_t GetInsertedCharacter(char16_t key)
{
    // Has to come before the test for private characters, which would drop the keypad's digits.
    if (key >= kPrivatePad0 && key <= kPrivatePad9)
    {
        return static_cast<char16_t>('0' + key - kPrivatePad0);
    }
    const bool isPrivate = key >= 0xe000 && key <= kPrivateLast;
    // The back-quote opens and closes the console.
    return key < ' ' || key == '`' || isPrivate ? 0 : key;
}

void ApplyEditKey(const EditedText &text, char16_t key)
{
    u32 &caret = *text.mCaret;
    u32 length = GetWideTextLength(text.mText);
    const bool isAllSelected = caret >= text.mSize;
    const char16_t inserted = GetInsertedCharacter(key);
    // Only keys that change the text clear a selected one. The caret must be 0 before the
    // insertion below, which uses it as an index.
    if (isAllSelected && (inserted || key == '\b' || key == kPrivateDelete))
    {
        text.mText[0] = 0;
        length = 0;
        caret = 0;
    }
    else if (!isAllSelected && caret > length)
    {
        caret = length; // the owner has shortened the text
    }

    if (inserted)
    {
        InsertCharacter(text, caret, length, inserted);
        return;
    }
    switch (key)
    {
    case '\b':
        if (caret > 0)
        {
            RemoveCharacter(text.mText, --caret, length);
        }
        break;
    case kPrivateDelete:
        if (caret < length)
        {
            RemoveCharacter(text.mText, caret, length);
        }
        break;
    case kPrivateEnd:
        caret = length;
        break;
    case kPrivateHome:
        caret = 0;
        break;
    case kPrivateLeft:
        // A selecting caret lies outside the text, so it's brought to the end first: in "abc",
        // Left then leads to 2.
        caret = isAllSelected ? length : caret;
        caret -= caret > 0 ? 1 : 0;
        break;
    case kPrivateRight:
        caret += caret < length ? 1 : 0;
        break;
    default:
        break;
    }
}

static void HandleKey(const EditedText &text, EditKeyHandler handler, char16_t key)
{
    // Without a handler, every key goes to the text.
    if (!handler || !handler(key))
    {
        ApplyEditKey(text, key);
    }
}

void EditLine(const EditedText &text, EditKeyHandler handler, Span<const char16_t> keys)
{
    for (const char16_t key : keys)
    {
        HandleKey(text, handler, key);
    }
}

void EditLineFromKeyboard(const EditedText &text, EditKeyHandler handler)
{
    static constexpr u8 kSpecialKeys[] = {
        kKeyHome, kKeyEnd, kKeyLeft, kKeyRight, kKeyUp, kKeyDown, kKeyDelete, kKeyPageUp, kKeyPageDown};
    // These act before the frame's characters, whichever was pressed first.
    for (const u8 key : kSpecialKeys)
    {
        if (IsInputButtonDown(kKeyboardMouse, key))
        {
            HandleKey(text, handler, KeyCodeToPrivateChar(key));
        }
    }
    EditLine(text, handler, GetFrameCharacters());
}

// The field that is being typed into; without a text there is none.
static EditedText sEntry = {};
static u32 sEntryStartFrame = 0;

void BeginTextEntry(char16_t *text, u32 maximumLength, u32 *caret, bool replace)
{
    // maximumLength leaves out the terminator, mSize includes it. With replace, the caret is set
    // to mSize, which selects the whole text.
    sEntry = {text, maximumLength + 1, caret};
    *caret = replace ? sEntry.mSize : GetWideTextLength(text);
    sEntryStartFrame = gFrameTimer.mFrameCounter;
}

void EndTextEntry()
{
    sEntry = {};
}

bool IsTextEntryActive()
{
    return sEntry.mText != nullptr;
}

TextEntryResult UpdateTextEntry()
{
    if (!IsTextEntryActive())
    {
        return TextEntryResult::Going;
    }
    // The key that has opened the field isn't meant for it: T that of the chat, Return others.
    const bool isOpening = gFrameTimer.mFrameCounter == sEntryStartFrame;
    if (!isOpening)
    {
        EditLineFromKeyboard(sEntry, nullptr);
    }
    // Unlike Return, these count in the opening frame too, and they win if both come in one frame.
    // 27 is the character of Escape.
    const bool isCancelled = IsKeyTyped(27) || IsConsoleOpen();
    const bool isConfirmed = !isOpening && IsKeyTyped('\r');
    if (!isCancelled && !isConfirmed)
    {
        return TextEntryResult::Going;
    }
    // Ended before the owner learns the result, so it can begin another field right away. Typed
    // text stays in the buffer even when cancelled; only the owner can restore the old one.
    EndTextEntry();
    return isCancelled ? TextEntryResult::Cancelled : TextEntryResult::Confirmed;
}
}
