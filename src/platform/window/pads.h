#pragma once

#include "core/types.h"

// Game pads in four fixed places. A new pad takes the lowest free place and keeps it until it is pulled out,
// or ExchangePads moves it.
//
// Main thread.

namespace Kovra
{
inline constexpr u32 kPadCount = 4;

struct PadState
{
    u32 mButtons = 0; // bit n: the button with PadCode n
    u8 mLeftTrigger = 0;
    u8 mRightTrigger = 0;
    i16 mLeftX = 0; // right
    i16 mLeftY = 0; // up
    i16 mRightX = 0;
    i16 mRightY = 0;
    bool mHasShapes = false; // cross, circle, square and triangle in place of A, B, X and Y
};

/// False: no pad there.
bool ReadPad(u32 pad, PadState &outState);

/// Strengths of the low-frequency and the high-frequency motor. They hold until the next call.
void SetPadRumble(u32 pad, u16 low, u16 high);

/// Each takes the other's place, which may be empty. Both stop shaking.
void ExchangePads(u32 first, u32 second);
}
