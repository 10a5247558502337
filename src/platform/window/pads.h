#pragma once

#include "core/types.h"

// Gamepads in four fixed slots. A new gamepad takes the lowest free slot and keeps it until it is unplugged or
// ExchangePads moves it.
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
    i16 mLeftX = 0; // positive: right
    i16 mLeftY = 0; // positive: up
    i16 mRightX = 0;
    i16 mRightY = 0;
    bool mHasShapes = false; // cross, circle, square and triangle instead of A, B, X and Y
};

/// Returns false if there is no gamepad in this slot.
bool ReadPad(u32 pad, PadState &outState);

/// Sets the strengths of the low-frequency and the high-frequency motor until the next call.
void SetPadRumble(u32 pad, u16 low, u16 high);

/// Swaps two slots, either of which may be empty. Stops the rumble of both.
void ExchangePads(u32 first, u32 second);
}
