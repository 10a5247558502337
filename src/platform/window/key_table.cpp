#include "platform/window/key_table.h"

#include "core/input/key_codes.h"

#include <SDL_scancode.h>

namespace Kovra
{
static_assert(kScanCodeCount == SDL_NUM_SCANCODES);

namespace
{
/// Keys whose codes follow one another, as their scan codes do.
struct KeyRow
{
    u32 mScanCode;
    u32 mCount;
    u32 mKey;
};
constexpr KeyRow kKeyRows[] = {
    {SDL_SCANCODE_A, 26, 'A'},
    {SDL_SCANCODE_1, 9, '1'},
    {SDL_SCANCODE_F1, 12, kKeyF1},
    {SDL_SCANCODE_F13, 12, kKeyF1 + 12},
    {SDL_SCANCODE_KP_1, 9, kKeyPad0 + 1},
    {SDL_SCANCODE_0, 1, '0'},
    {SDL_SCANCODE_BACKSPACE, 1, kKeyBackspace},
    {SDL_SCANCODE_TAB, 1, kKeyTab},
    {SDL_SCANCODE_RETURN, 1, kKeyReturn},
    {SDL_SCANCODE_KP_ENTER, 1, kKeyReturn},
    {SDL_SCANCODE_PAUSE, 1, kKeyPause},
    {SDL_SCANCODE_CAPSLOCK, 1, kKeyCapsLock},
    {SDL_SCANCODE_ESCAPE, 1, kKeyEscape},
    {SDL_SCANCODE_SPACE, 1, kKeySpace},
    {SDL_SCANCODE_PAGEUP, 1, kKeyPageUp},
    {SDL_SCANCODE_PAGEDOWN, 1, kKeyPageDown},
    {SDL_SCANCODE_END, 1, kKeyEnd},
    {SDL_SCANCODE_HOME, 1, kKeyHome},
    {SDL_SCANCODE_LEFT, 1, kKeyLeft},
    {SDL_SCANCODE_UP, 1, kKeyUp},
    {SDL_SCANCODE_RIGHT, 1, kKeyRight},
    {SDL_SCANCODE_DOWN, 1, kKeyDown},
    {SDL_SCANCODE_PRINTSCREEN, 1, kKeyPrint},
    {SDL_SCANCODE_INSERT, 1, kKeyInsert},
    {SDL_SCANCODE_DELETE, 1, kKeyDelete},
    {SDL_SCANCODE_LGUI, 1, kKeyLeftSystem},
    {SDL_SCANCODE_RGUI, 1, kKeyRightSystem},
    {SDL_SCANCODE_APPLICATION, 1, kKeyMenu},
    {SDL_SCANCODE_KP_0, 1, kKeyPad0},
    {SDL_SCANCODE_KP_MULTIPLY, 1, kKeyPadMultiply},
    {SDL_SCANCODE_KP_PLUS, 1, kKeyPadAdd},
    {SDL_SCANCODE_KP_MINUS, 1, kKeyPadSubtract},
    {SDL_SCANCODE_KP_PERIOD, 1, kKeyPadDecimal},
    {SDL_SCANCODE_KP_DIVIDE, 1, kKeyPadDivide},
    {SDL_SCANCODE_NUMLOCKCLEAR, 1, kKeyNumLock},
    {SDL_SCANCODE_SCROLLLOCK, 1, kKeyScrollLock},
    {SDL_SCANCODE_LSHIFT, 1, kKeyLeftShift},
    {SDL_SCANCODE_RSHIFT, 1, kKeyRightShift},
    {SDL_SCANCODE_LCTRL, 1, kKeyLeftControl},
    {SDL_SCANCODE_RCTRL, 1, kKeyRightControl},
    {SDL_SCANCODE_LALT, 1, kKeyLeftAlt},
    {SDL_SCANCODE_RALT, 1, kKeyRightAlt},
    {SDL_SCANCODE_SEMICOLON, 1, kKeySemicolon},
    {SDL_SCANCODE_EQUALS, 1, kKeyEquals},
    {SDL_SCANCODE_COMMA, 1, kKeyComma},
    {SDL_SCANCODE_MINUS, 1, kKeyMinus},
    {SDL_SCANCODE_PERIOD, 1, kKeyPeriod},
    {SDL_SCANCODE_SLASH, 1, kKeySlash},
    {SDL_SCANCODE_GRAVE, 1, kKeyBackQuote},
    {SDL_SCANCODE_LEFTBRACKET, 1, kKeyLeftBracket},
    {SDL_SCANCODE_BACKSLASH, 1, kKeyBackslash},
    {SDL_SCANCODE_NONUSHASH, 1, kKeyBackslash}, // a keyboard has one or the other
    {SDL_SCANCODE_RIGHTBRACKET, 1, kKeyRightBracket},
    {SDL_SCANCODE_APOSTROPHE, 1, kKeyQuote},
    {SDL_SCANCODE_NONUSBACKSLASH, 1, kKeyExtra},
};
}

/// Returns the code of a key by its position on a US keyboard.
static u32 GetPlaceCode(u32 scanCode)
{
    for (const KeyRow &row : kKeyRows)
    {
        if (scanCode - row.mScanCode < row.mCount) // huge before the row
        {
            return row.mKey + scanCode - row.mScanCode;
        }
    }
    return 0;
}

static char16_t GetLabel(i32 key)
{
    if (key >= 'a' && key <= 'z')
    {
        return static_cast<char16_t>(key - 'a' + 'A');
    }
    return key <= 0 || key > 0xffff || key == 127 ? 0 : static_cast<char16_t>(key);
}

void BuildKeyTable(KeyTable &table, i32 (*getKey)(u32 scanCode))
{
    table = {};
    for (u32 scanCode = 1; scanCode < kScanCodeCount; ++scanCode)
    {
        const u32 code = GetPlaceCode(scanCode);
        table.mCodes[scanCode] = static_cast<u8>(code);
        if (code != 0 && table.mLabels[code] == 0)
        {
            table.mLabels[code] = GetLabel(getKey(scanCode));
        }
    }
}

u32 GetKeypadCursorKey(u32 key)
{
    static constexpr u8 kCursorKeys[] = {
        kKeyInsert, kKeyEnd, kKeyDown, kKeyPageDown, kKeyLeft, 0, kKeyRight, kKeyHome, kKeyUp, kKeyPageUp};
    if (key >= kKeyPad0 && key < kKeyPad0 + 10)
    {
        return kCursorKeys[key - kKeyPad0];
    }
    return key == kKeyPadDecimal ? static_cast<u32>(kKeyDelete) : key;
}
}
