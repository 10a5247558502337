#pragma once

#include "core/maths/geometry.h"

namespace Kovra
{
struct RenderView;

/// Where a place of the world is on the picture, in pixels.
struct ScreenPlace
{
    Vector2 mPoint;
    bool mIsSeen = false; // within the area. Else the point lies on its border, in the direction of the place
    f32 mAngle = 0;       // that direction, clockwise from upwards
};

/// `picture`: its size. The area holds the middle of the picture. The point never jumps: neither at the border, nor
/// when the place passes behind the camera.
ScreenPlace FindScreenPlace(const RenderView &view, const Vector2 &picture, const Rect &area, const Vector3 &place);
}
