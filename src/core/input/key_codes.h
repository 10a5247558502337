#pragma once

#include "core/types.h"

// Numbers of keys, buttons and axes. They are stored in control settings, profiles and blueprints, so they can't
// change.

namespace Kovra
{
/// Keys by their position on a US keyboard, as indices of the keyboard-and-mouse device. Letters and digits are their
/// ASCII capitals: 'A', '7'. For the character that a key types see GetVirtualKeyChar.
enum KeyCode : u32
{
    kKeyBackspace = 0x08,
    kKeyTab = 0x09,
    kKeyReturn = 0x0d, // also the one of the numeric keypad
    kKeyShift = 0x10,  // left or right, like the next two
    kKeyControl = 0x11,
    kKeyAlt = 0x12,
    kKeyPause = 0x13,
    kKeyCapsLock = 0x14,
    kKeyEscape = 0x1b,
    kKeySpace = 0x20,
    kKeyPageUp = 0x21,
    kKeyPageDown = 0x22,
    kKeyEnd = 0x23,
    kKeyHome = 0x24,
    kKeyLeft = 0x25,
    kKeyUp = 0x26,
    kKeyRight = 0x27,
    kKeyDown = 0x28,
    kKeyPrint = 0x2c,
    kKeyInsert = 0x2d,
    kKeyDelete = 0x2e,
    kKeyLeftSystem = 0x5b,
    kKeyRightSystem = 0x5c,
    kKeyMenu = 0x5d,
    kKeyPad0 = 0x60, // to kKeyPad0 + 9
    kKeyPadMultiply = 0x6a,
    kKeyPadAdd = 0x6b,
    kKeyPadSubtract = 0x6d,
    kKeyPadDecimal = 0x6e,
    kKeyPadDivide = 0x6f,
    kKeyF1 = 0x70, // to kKeyF1 + 23
    kKeyNumLock = 0x90,
    kKeyScrollLock = 0x91,
    kKeyLeftShift = 0xa0,
    kKeyRightShift = 0xa1,
    kKeyLeftControl = 0xa2,
    kKeyRightControl = 0xa3,
    kKeyLeftAlt = 0xa4,
    kKeyRightAlt = 0xa5,
    kKeySemicolon = 0xba,
    kKeyEquals = 0xbb,
    kKeyComma = 0xbc,
    kKeyMinus = 0xbd,
    kKeyPeriod = 0xbe,
    kKeySlash = 0xbf,
    kKeyBackQuote = 0xc0,
    kKeyLeftBracket = 0xdb,
    kKeyBackslash = 0xdc,
    kKeyRightBracket = 0xdd,
    kKeyQuote = 0xde,
    kKeyExtra = 0xe2, // beside left Shift on European keyboards

    kKeyCount = 256
};

/// The other indices of the keyboard-and-mouse device.
enum MouseCode : u32
{
    kMouseButton1 = 256, // left, then right, middle, and two more
    kMouseButton2 = 257,
    kMouseButton3 = 258,
    kMouseButton5 = 260,
    kMouseDoubleClickLeft = 261,
    kMouseDoubleClickRight = 262,
    kMouseWheelForward = 263,
    kMouseWheelBack = 264,
    kMouseUp = 265,
    kMouseDown = 266,
    kMouseLeft = 267,
    kMouseRight = 268,
    kMouseButton6 = 269,
    kMouseButton8 = 271,

    kKeyboardMouseValueCount = 272,
    kNoInput = 272 // a control without a binding
};

/// Indices of a pad.
enum PadCode : u32
{
    kPadA,
    kPadB,
    kPadX,
    kPadY,
    kPadUp,
    kPadDown,
    kPadLeft,
    kPadRight,
    kPadStart,
    kPadBack,
    kPadLeftShoulder,
    kPadLeftTrigger,
    kPadLeftStick, // pressed
    kPadRightShoulder,
    kPadRightTrigger,
    kPadRightStick,
    kPadLeftStickUp,
    kPadLeftStickDown,
    kPadLeftStickLeft,
    kPadLeftStickRight,
    kPadRightStickUp,
    kPadRightStickDown,
    kPadRightStickLeft,
    kPadRightStickRight,

    kPadValueCount
};
}
