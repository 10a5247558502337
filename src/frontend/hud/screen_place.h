#pragma once

#include "core/maths/geometry.h"

namespace Kovra
{
struct RenderView;

/// The position on the screen of a position in the world, in pixels.
struct ScreenPlace
{
    Vector2 mPoint;
    bool mIsSeen = false; // inside the area. Otherwise mPoint is on its border, towards the position
    f32 mAngle = 0;       // direction of the position, clockwise from upwards
};

/// picture: size of the screen. area: contains the screen's centre. The point never jumps: neither at the border, nor
/// when the position passes behind the camera.
ScreenPlace FindScreenPlace(const RenderView &view, const Vector2 &picture, const Rect &area, const Vector3 &place);
}
