#pragma once

#include "core/types.h"

// The player's pointer in menus, drawn by the GUI and moved by the mouse. Its position is a fraction of the picture, so
// it stays in place when the picture's size changes.
//
// Main thread.

namespace Kovra
{
struct PointerState
{
    f32 mX = 0.5f; // 0 to 1
    f32 mY = 0.5f;
    f32 mMoveX = 0; // in the last frame
    f32 mMoveY = 0;
    f32 mNewMoveX = 0; // in the current frame so far
    f32 mNewMoveY = 0;
    f32 mSpeed = 1;
    f32 mIdleTime = 0; // seconds without movement or button

    bool mIsRelative = true; // moved by the mouse's movement, otherwise placed at the desktop's cursor
    bool mIsPlaced = false;  // moved by the program; the cursor has yet to follow
    bool mIsPressed = false; // held by the GUI
    bool mIsClicked = false; // a click was recognised in this frame

    i32 mPixelX = 0; // kept for the GUI
    i32 mPixelY = 0;
};

PointerState &GetPointer();

/// Moves the pointer by the mouse's movement in pixels of the picture. No effect unless the pointer is relative.
void MovePointerBy(f32 x, f32 y);

/// Places the pointer at the cursor, in pixels.
void SetPointerPosition(f32 x, f32 y);

/// Moves pointer and cursor, in pixels.
void PlacePointer(f32 x, f32 y);

void GetPointerPixelPosition(i32 &outX, i32 &outY);
void GetPointerMovementPixels(i32 &outX, i32 &outY);

void SetPointerClicked(bool isClicked);
bool IsPointerPressed();

/// Once a frame, after everything that moves the pointer.
void UpdatePointerIdle();
}
