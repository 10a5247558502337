#pragma once

#include "core/types.h"

// The player's pointer in menus. It is drawn by the GUI and moved by the mouse; where it stands is a fraction of the
// picture, so it stays in place when the picture changes its size.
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
    f32 mNewMoveX = 0; // in this one, so far
    f32 mNewMoveY = 0;
    f32 mSpeed = 1;
    f32 mIdleTime = 0; // seconds without movement or button

    bool mIsRelative = true; // moved by the mouse's movement, else it stands where the desktop's cursor is
    bool mIsPlaced = false;  // the program has moved it, and the cursor has yet to follow
    bool mIsPressed = false; // the GUI holds it
    bool mIsClicked = false; // a click was recognised in this frame

    i32 mPixelX = 0; // kept for the GUI
    i32 mPixelY = 0;
};

PointerState &GetPointer();

/// By the mouse, in pixels of the picture. Nothing while the pointer isn't relative.
void MovePointerBy(f32 x, f32 y);

/// To where the cursor is, in pixels.
void SetPointerPosition(f32 x, f32 y);

/// By the program, in pixels: the cursor goes with it.
void PlacePointer(f32 x, f32 y);

void GetPointerPixelPosition(i32 &outX, i32 &outY);
void GetPointerMovementPixels(i32 &outX, i32 &outY);

void SetPointerClicked(bool isClicked);
bool IsPointerPressed();

/// Once a frame, after everything that moves the pointer.
void UpdatePointerIdle();
}
