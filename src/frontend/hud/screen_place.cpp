#include "frontend/hud/screen_place.h"

#include "render/core/view.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
/// Returns how far the line can go before it leaves the range, as a multiple of `way`.
static f32 GetReach(f32 from, f32 way, f32 least, f32 most)
{
    constexpr f32 kFar = 1e30f;
    return way > 0 ? (most - from) / way : way < 0 ? (least - from) / way : kFar;
}

ScreenPlace FindScreenPlace(const RenderView &view, const Vector2 &picture, const Rect &area, const Vector3 &place)
{
    // The arrow of a place behind the camera is on the side to turn to, whatever the place's height. It sinks until it
    // passes along the lower edge, instead of jumping from one side to the other.
    constexpr f32 kDrop = 0.05f;
    const Vector3 way = ToLocal(view.mOrientation, place - view.mPosition);
    const f32 depth = way.z;
    const f32 behind = std::max(-depth, 0.0f);
    const f32 height = behind > 0 ? way.y * std::max(1 - behind / std::fabs(way.x), 0.0f) : way.y;
    const Vector2 middle = picture * 0.5f;
    const Vector2 slope = {way.x * view.mHorizontal.mScale * middle.x,
                           (height + kDrop * behind) * view.mVertical.mScale * middle.y};
    constexpr f32 kNearest = 0.01f;
    if (depth > kNearest)
    {
        const Vector2 point = middle + slope * (1 / depth);
        if (point.x >= area.mMin.x && point.x <= area.mMax.x && point.y >= area.mMin.y && point.y <= area.mMax.y)
        {
            return {point, true, 0};
        }
    }
    const f32 reach = std::min(GetReach(middle.x, slope.x, area.mMin.x, area.mMax.x),
                               GetReach(middle.y, slope.y, area.mMin.y, area.mMax.y));
    const bool hasDirection = slope.x != 0 || slope.y != 0;
    return {hasDirection ? middle + slope * reach : Vector2{middle.x, area.mMax.y},
            false,
            hasDirection ? std::atan2(slope.x, -slope.y) : kPi};
}
}
