#pragma once

#include "core/types.h"

namespace Kovra
{
inline constexpr u32 kScanCodeCount = 512;

/// What the keys mean in one keyboard layout.
struct KeyTable
{
    u8 mCodes[kScanCodeCount] = {}; // KeyCode by place on the keyboard (SDL scan code), 0 for none
    char16_t mLabels[256] = {};     // by KeyCode; see GetVirtualKeyChar
};

/// `getKey` gives the layout's character on a place, or a number from 0x40000000 on for a key without one.
///
/// A key's code goes by its place, so that W, A, S and D lie together on any keyboard; its label by the layout.
void BuildKeyTable(KeyTable &table, i32 (*getKey)(u32 scanCode));

/// What a key of the keypad is while Num Lock is off. Other codes stay.
u32 GetKeypadCursorKey(u32 key);
}
