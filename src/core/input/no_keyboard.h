/*
 * Answers each keyboard query with nothing, so loops over typed keys end at once and no key counts
 * as held. The key numbers are those of key_codes.h.
 */
#pragma once

// Stands in for core/window/frame_keys.h and core/input/devices.h, which are not built yet: nothing is ever typed.

#include "core/types.h"

namespace Kovra
{
struct KeyPress
{
    u8 mKey = 0;
    char16_t mCharacter = 0;
};

// Has the same name as the enum in key_codes.h, so one source file can't include both headers.
enum KeyCode : u32
{
    kKeyTab = 0x09,
    kKeyControl = 0x11,
    kKeyPageUp = 0x21,
    kKeyPageDown = 0x22,
    kKeyEnd = 0x23,
    kKeyHome = 0x24,
    kKeyLeft = 0x25,
    kKeyUp = 0x26,
    kKeyRight = 0x27,
    kKeyDown = 0x28,
    kKeyDelete = 0x2e,
    kKeyPad0 = 0x60,
    kKeyF1 = 0x70,
    kKeyLeftShift = 0xa0,
    kKeyRightShift = 0xa1,
    kKeyLeftControl = 0xa2,
    kKeyRightControl = 0xa3,
    kKeyLeftAlt = 0xa4,
    kKeyRightAlt = 0xa5,
    kKeyCount = 256
};

inline Span<const char16_t> GetFrameCharacters() { return {}; }
inline Span<const KeyPress> GetFrameKeyPresses() { return {}; }
inline bool IsKeyDown(u32) { return false; }
inline char16_t GetVirtualKeyChar(u32) { return 0; }
inline char16_t KeyCodeToPrivateChar(u32) { return 0; }
inline bool IsInputButtonDown(u32, u32) { return false; }
}
