#pragma once

// A glowing ribbon that something leaves on the screen while it moves through the world. It fades as its points expire.
// The game doesn't use it: its shots have game/weapons/shot_trails.h.
//
// Main thread; drawing within a frame.

#include "core/maths/vector.h"

namespace Kovra
{
struct TrailPoint
{
    f32 mX; // pixels
    f32 mY;
    f32 mDepth;      // metres, at least 0.1: what is far is thin
    f32 mVisibility; // 0 to 1
    f32 mExpiry;     // game time, in seconds
};

struct ScreenTrail
{
    static constexpr u32 kMaxPoints = 64;

    /// In place of the oldest one, when there are too many.
    void PushTrailPoint(const TrailPoint &point);
    /// 0 is the oldest.
    const TrailPoint &GetPoint(u32 index) const { return mPoints[(mFirst + index) % kMaxPoints]; }

    f32 mLifetime = 1;  // of a point, in seconds
    f32 mNewWidth = 20; // at a depth of one metre, in pixels
    f32 mOldWidth = 0;
    f32 mSpacing = 1; // of what the ribbon is made of
    f32 mAspect = 1;  // height / width of it
    // Of what leaves it
    f32 mIntensity = 1;
    f32 mTolerance = 1;         // pixels: who hardly moves leaves no new point
    bool mNeedsSight = true;    // nothing may stand before it
    f32 mHidingDistance = 0.5f; // metres, at which something before it hides it

    f32 mRed = 1;
    f32 mGreen = 1;
    f32 mBlue = 1;
    TrailPoint mPoints[kMaxPoints];
    u32 mFirst = 0;
    u32 mCount = 0;
};

/// Each frame: the source has come to this place of the world.
void UpdateGlowTrail(ScreenTrail &trail, const Vector3 &source);

/// With a texture that glows, from the GUI's.
void DrawScreenTrail(const ScreenTrail &trail, i32 texture);
}
