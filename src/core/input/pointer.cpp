/*
 * Keeps the one pointer as a fraction of the picture, while callers move and read it in pixels,
 * converted with the render size at the time of the call. Movement adds up during a frame until
 * UpdatePointerIdle hands the sum over as that of the last frame and starts again from zero.
 */
#include "core/input/pointer.h"

#include "core/input/devices.h"
#include "core/maths/scalar.h"
#include "core/time/frame_timer.h"
#include "core/window/main_window.h"

#include <cmath>

namespace Kovra
{
static PointerState sPointer;

static void GetPictureSize(f32 &outWidth, f32 &outHeight)
{
    i32 width = 0;
    i32 height = 0;
    GetRenderSize(width, height);
    // At least 1, because callers divide by it.
    outWidth = width > 0 ? static_cast<f32>(width) : 1;
    outHeight = height > 0 ? static_cast<f32>(height) : 1;
}

PointerState &GetPointer()
{
    return sPointer;
}

/// Takes fractions of the picture.
static void MoveTo(f32 x, f32 y)
{
    x = ClampToUnit(x);
    y = ClampToUnit(y);
    // Counts the way really gone: a push of 0.3 from 0.9 stops at 1 and adds 0.1.
    sPointer.mNewMoveX += x - sPointer.mX;
    sPointer.mNewMoveY += y - sPointer.mY;
    sPointer.mX = x;
    sPointer.mY = y;
    sPointer.mIsPlaced = false;
}

void MovePointerBy(f32 x, f32 y)
{
    if (sPointer.mIsRelative)
    {
        f32 width = 1;
        f32 height = 1;
        GetPictureSize(width, height);
        MoveTo(sPointer.mX + x / width * sPointer.mSpeed, sPointer.mY + y / height * sPointer.mSpeed);
    }
}

void SetPointerPosition(f32 x, f32 y)
{
    f32 width = 1;
    f32 height = 1;
    GetPictureSize(width, height);
    MoveTo(x / width, y / height);
}

void PlacePointer(f32 x, f32 y)
{
    SetPointerPosition(x, y);
    // Must follow the move, since MoveTo clears the flag.
    sPointer.mIsPlaced = true;
}

void GetPointerPixelPosition(i32 &outX, i32 &outY)
{
    f32 width = 1;
    f32 height = 1;
    GetPictureSize(width, height);
    outX = static_cast<i32>(std::lround(sPointer.mX * width));
    outY = static_cast<i32>(std::lround(sPointer.mY * height));
}

void GetPointerMovementPixels(i32 &outX, i32 &outY)
{
    f32 width = 1;
    f32 height = 1;
    GetPictureSize(width, height);
    outX = static_cast<i32>(std::lround(sPointer.mMoveX * width));
    outY = static_cast<i32>(std::lround(sPointer.mMoveY * height));
}

void SetPointerClicked(bool isClicked)
{
    sPointer.mIsClicked = isClicked;
}

bool IsPointerPressed()
{
    return sPointer.mIsPressed;
}

void UpdatePointerIdle()
{
    sPointer.mMoveX = sPointer.mNewMoveX;
    sPointer.mMoveY = sPointer.mNewMoveY;
    sPointer.mNewMoveX = 0;
    sPointer.mNewMoveY = 0;
    // The limit is a fraction of the picture: at a width of 1920, one pixel is about 0.0005 and
    // still passes as no movement, two are about 0.00104 and don't.
    const bool isStill = std::fabs(sPointer.mMoveX) < 0.001f && std::fabs(sPointer.mMoveY) < 0.001f;
    sPointer.mIdleTime = isStill && !AnyMouseButtonPressed() ? sPointer.mIdleTime + gFrameTimer.mFrameTime : 0;
}
}
