#pragma once

#include "core/types.h"

namespace Kovra
{
inline constexpr u32 kScanCodeCount = 512;

/// The keys' codes and labels in one keyboard layout.
struct KeyTable
{
    u8 mCodes[kScanCodeCount] = {}; // KeyCode by position on the keyboard (SDL scan code), 0 for none
    char16_t mLabels[256] = {};     // by KeyCode; see GetVirtualKeyChar
};

/// getKey: returns the layout's character for a scan code, or a number from 0x40000000 on for a key without one.
///
/// A key's code depends on its position, so that W, A, S and D are together on any keyboard; its label on the layout.
void BuildKeyTable(KeyTable &table, i32 (*getKey)(u32 scanCode));

/// Returns the key that a keypad key stands for while Num Lock is off. Returns other codes unchanged.
u32 GetKeypadCursorKey(u32 key);
}
