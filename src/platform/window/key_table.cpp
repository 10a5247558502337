#include "platform/window/key_table.h"

#include "core/input/key_codes.h"

#include <SDL_scancode.h>

namespace Kovra
{
static_assert(kScanCodeCount == SDL_NUM_SCANCODES);

/// Returns the code of a key by its position on a US keyboard.
static u32 GetPlaceCode(u32 scanCode)
{
    if (scanCode >= SDL_SCANCODE_A && scanCode <= SDL_SCANCODE_Z)
    {
        return 'A' + scanCode - SDL_SCANCODE_A;
    }
    if (scanCode >= SDL_SCANCODE_1 && scanCode <= SDL_SCANCODE_9)
    {
        return '1' + scanCode - SDL_SCANCODE_1;
    }
    if (scanCode >= SDL_SCANCODE_F1 && scanCode <= SDL_SCANCODE_F12)
    {
        return kKeyF1 + scanCode - SDL_SCANCODE_F1;
    }
    if (scanCode >= SDL_SCANCODE_F13 && scanCode <= SDL_SCANCODE_F24)
    {
        return kKeyF1 + 12 + scanCode - SDL_SCANCODE_F13;
    }
    if (scanCode >= SDL_SCANCODE_KP_1 && scanCode <= SDL_SCANCODE_KP_9)
    {
        return kKeyPad0 + 1 + scanCode - SDL_SCANCODE_KP_1;
    }
    switch (scanCode)
    {
    case SDL_SCANCODE_0:
        return '0';
    case SDL_SCANCODE_BACKSPACE:
        return kKeyBackspace;
    case SDL_SCANCODE_TAB:
        return kKeyTab;
    case SDL_SCANCODE_RETURN:
        return kKeyReturn;
    case SDL_SCANCODE_KP_ENTER:
        return kKeyReturn;
    case SDL_SCANCODE_PAUSE:
        return kKeyPause;
    case SDL_SCANCODE_CAPSLOCK:
        return kKeyCapsLock;
    case SDL_SCANCODE_ESCAPE:
        return kKeyEscape;
    case SDL_SCANCODE_SPACE:
        return kKeySpace;
    case SDL_SCANCODE_PAGEUP:
        return kKeyPageUp;
    case SDL_SCANCODE_PAGEDOWN:
        return kKeyPageDown;
    case SDL_SCANCODE_END:
        return kKeyEnd;
    case SDL_SCANCODE_HOME:
        return kKeyHome;
    case SDL_SCANCODE_LEFT:
        return kKeyLeft;
    case SDL_SCANCODE_UP:
        return kKeyUp;
    case SDL_SCANCODE_RIGHT:
        return kKeyRight;
    case SDL_SCANCODE_DOWN:
        return kKeyDown;
    case SDL_SCANCODE_PRINTSCREEN:
        return kKeyPrint;
    case SDL_SCANCODE_INSERT:
        return kKeyInsert;
    case SDL_SCANCODE_DELETE:
        return kKeyDelete;
    case SDL_SCANCODE_LGUI:
        return kKeyLeftSystem;
    case SDL_SCANCODE_RGUI:
        return kKeyRightSystem;
    case SDL_SCANCODE_APPLICATION:
        return kKeyMenu;
    case SDL_SCANCODE_KP_0:
        return kKeyPad0;
    case SDL_SCANCODE_KP_MULTIPLY:
        return kKeyPadMultiply;
    case SDL_SCANCODE_KP_PLUS:
        return kKeyPadAdd;
    case SDL_SCANCODE_KP_MINUS:
        return kKeyPadSubtract;
    case SDL_SCANCODE_KP_PERIOD:
        return kKeyPadDecimal;
    case SDL_SCANCODE_KP_DIVIDE:
        return kKeyPadDivide;
    case SDL_SCANCODE_NUMLOCKCLEAR:
        return kKeyNumLock;
    case SDL_SCANCODE_SCROLLLOCK:
        return kKeyScrollLock;
    case SDL_SCANCODE_LSHIFT:
        return kKeyLeftShift;
    case SDL_SCANCODE_RSHIFT:
        return kKeyRightShift;
    case SDL_SCANCODE_LCTRL:
        return kKeyLeftControl;
    case SDL_SCANCODE_RCTRL:
        return kKeyRightControl;
    case SDL_SCANCODE_LALT:
        return kKeyLeftAlt;
    case SDL_SCANCODE_RALT:
        return kKeyRightAlt;
    case SDL_SCANCODE_SEMICOLON:
        return kKeySemicolon;
    case SDL_SCANCODE_EQUALS:
        return kKeyEquals;
    case SDL_SCANCODE_COMMA:
        return kKeyComma;
    case SDL_SCANCODE_MINUS:
        return kKeyMinus;
    case SDL_SCANCODE_PERIOD:
        return kKeyPeriod;
    case SDL_SCANCODE_SLASH:
        return kKeySlash;
    case SDL_SCANCODE_GRAVE:
        return kKeyBackQuote;
    case SDL_SCANCODE_LEFTBRACKET:
        return kKeyLeftBracket;
    case SDL_SCANCODE_BACKSLASH:
        return kKeyBackslash;
    case SDL_SCANCODE_NONUSHASH:
        return kKeyBackslash; // a keyboard has one or the other
    case SDL_SCANCODE_RIGHTBRACKET:
        return kKeyRightBracket;
    case SDL_SCANCODE_APOSTROPHE:
        return kKeyQuote;
    case SDL_SCANCODE_NONUSBACKSLASH:
        return kKeyExtra;
    default:
        return 0;
    }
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
