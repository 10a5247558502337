/*
 * Draws a glowing trail behind a point in the world, as additive stamps on the screen.
 * UpdateGlowTrail projects the source and stores its pixel position, depth, visibility and expiry
 * in the trail's ring; DrawScreenTrail fills the gaps between neighbouring points with stamps that
 * shrink or grow and darken with age. Points stay where they were on the screen when the camera
 * moves.
 */
#include "gui/draw2d/screen_trail.h"

#include "core/time/frame_timer.h"
#include "gui/draw2d/overlay_quad.h"
#include "physics/collision/ray_cast.h"
#include "render/core/view.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
void ScreenTrail::PushTrailPoint(const TrailPoint &point)
{
    // In a full ring this is the slot of the oldest point, so mFirst moves on to the next oldest.
    mPoints[(mFirst + mCount) % kMaxPoints] = point;
    if (mCount < kMaxPoints)
    {
        ++mCount;
    }
    else
    {
        mFirst = (mFirst + 1) % kMaxPoints;
    }
}

static bool IsInSight(const ScreenTrail &trail, const RenderView &view, const Vector3 &place)
{
    constexpr f32 kFar = 150; // metres
    RayQuery query;
    query.mStart = view.mPosition;
    query.mDirection = place - view.mPosition;
    // Returns the length and makes the direction a unit vector, so the ray ends at the source.
    query.mLength = NormaliseVector3(query.mDirection);
    RayHit hit;
    // A hit within mHidingDistance of the source doesn't hide it, so the object that carries the
    // source may surround it.
    return query.mLength < kFar && view.CanSee(place) &&
           (!CastRay(query, hit) || hit.mDistance >= query.mLength - trail.mHidingDistance);
}

void UpdateGlowTrail(ScreenTrail &trail, const Vector3 &source)
{
    constexpr f32 kLeastDepth = 0.1f;
    const RenderView &view = GetCurrentView();
    const Vector3 way = ToLocal(view.mOrientation, source - view.mPosition);
    // The projection below divides by the depth.
    if (way.z == 0)
    {
        return;
    }
    const PictureSize picture = GetPictureSize();
    // Behind the camera the projected position is mirrored, but the visibility is 0 there. The
    // depth has a lower limit because DrawStamp divides the width by it.
    const TrailPoint point = {
        .mX = picture.mWidth / 2 * (1 + way.x / way.z * view.mHorizontal.mScale),
        .mY = picture.mHeight / 2 * (1 + way.y / way.z * view.mVertical.mScale),
        .mDepth = std::max(way.z, kLeastDepth),
        .mVisibility = way.z > 0 && (!trail.mNeedsSight || IsInSight(trail, view, source)) ? trail.mIntensity : 0,
        .mExpiry = gFrameTimer.mScaledTime + trail.mLifetime};
    if (trail.mCount > 0 && point.mVisibility <= 0)
    {
        TrailPoint &newest = trail.mPoints[(trail.mFirst + trail.mCount - 1) % ScreenTrail::kMaxPoints];
        if (std::fabs(newest.mX - point.mX) <= trail.mTolerance && std::fabs(newest.mY - point.mY) <= trail.mTolerance)
        {
            newest.mExpiry = point.mExpiry;
            return;
        }
    }
    trail.PushTrailPoint(point);
}

/// Returns 1 for a new point, 0 for one that has expired.
static f32 GetFreshness(const ScreenTrail &trail, const TrailPoint &point)
{
    const f32 left = point.mExpiry - gFrameTimer.mScaledTime;
    // With a lifetime of 5 and 2 left it is 0.4. A lifetime of 0 counts as expired, which avoids
    // the division.
    return trail.mLifetime > 0 ? std::clamp(left / trail.mLifetime, 0.0f, 1.0f) : 0;
}

static f32 GetWidth(const ScreenTrail &trail, const TrailPoint &point)
{
    return trail.mOldWidth + (trail.mNewWidth - trail.mOldWidth) * GetFreshness(trail, point);
}

static u32 ToByte(f32 value)
{
    return static_cast<u32>(std::lround(std::clamp(value, 0.0f, 1.0f) * 255));
}

static void DrawStamp(const ScreenTrail &trail, const TrailPoint &point, i32 texture)
{
    const f32 freshness = GetFreshness(trail, point);
    const u32 colour =
        ToByte(trail.mRed * freshness) << 16 | ToByte(trail.mGreen * freshness) << 8 | ToByte(trail.mBlue * freshness);
    // Doubled and then clamped, so a visibility of 0.5 already gives full alpha.
    const u32 alpha = ToByte(2 * point.mVisibility);
    if (colour != 0 && alpha != 0)
    {
        const f32 width = GetWidth(trail, point) / point.mDepth;
        const f32 height = width * trail.mAspect;
        OverlayQuad quad{.mColours = {alpha << 24 | colour}, .mTexture = texture, .mBlendMode = BlendMode::Additive};
        SetOverlayQuadRect(quad, point.mX - width / 2, point.mY - height / 2, width, height);
        SetOverlayQuadUV(quad, 0, 0, 1, 1);
        SubmitOverlayQuad(quad);
    }
}

void DrawScreenTrail(const ScreenTrail &trail, i32 texture)
{
    constexpr f32 kMostStamps = 1000; // between two points
    for (u32 index = 0; index + 1 < trail.mCount; ++index)
    {
        const TrailPoint &from = trail.GetPoint(index);
        const TrailPoint &to = trail.GetPoint(index + 1);
        const f32 distance = std::max(std::fabs(to.mX - from.mX), std::fabs(to.mY - from.mY));
        // Grows with the stamp's width on the screen, but not below that for 10 pixels. At
        // mSpacing 1 and a width of 50, stamps are 5 pixels apart, so a distance of 42 takes 9.
        const f32 spacing = trail.mSpacing * std::max(10.0f, GetWidth(trail, from) / from.mDepth) * 0.1f;
        const f32 count = std::clamp(std::ceil(distance / spacing), 1.0f, kMostStamps);
        for (f32 stamp = 0; stamp < count; ++stamp)
        {
            // Stays below 1, so the end point isn't stamped twice: the next pair begins with it.
            const f32 t = stamp / count;
            const auto between = [t](f32 a, f32 b) { return a + (b - a) * t; };
            // The expiry is mixed too, so width and colour fade evenly from one point to the next.
            DrawStamp(trail,
                      {between(from.mX, to.mX),
                       between(from.mY, to.mY),
                       between(from.mDepth, to.mDepth),
                       between(from.mVisibility, to.mVisibility),
                       between(from.mExpiry, to.mExpiry)},
                      texture);
        }
    }
}
}
