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
    f32 mDepth;      // metres, at least 0.1: distant parts are thin
    f32 mVisibility; // 0 to 1
    f32 mExpiry;     // game time, in seconds
};

struct ScreenTrail
{
    static constexpr u32 kMaxPoints = 64;

    /// Adds a point, replacing the oldest one if the trail is full.
    void PushTrailPoint(const TrailPoint &point);
    /// 0 is the oldest.
    const TrailPoint &GetPoint(u32 index) const { return mPoints[(mFirst + index) % kMaxPoints]; }

    f32 mLifetime = 1;  // of a point, in seconds
    f32 mNewWidth = 20; // at a depth of one metre, in pixels
    f32 mOldWidth = 0;
    f32 mSpacing = 1; // between the stamps that form the ribbon, in tenths of its width
    f32 mAspect = 1;  // height / width of a stamp
    // The source
    f32 mIntensity = 1;
    f32 mTolerance = 1;         // pixels: a hidden source that moves less adds no point
    bool mNeedsSight = true;    // objects in front of it hide it
    f32 mHidingDistance = 0.5f; // metres: objects nearer to it than this don't hide it

    f32 mRed = 1;
    f32 mGreen = 1;
    f32 mBlue = 1;
    TrailPoint mPoints[kMaxPoints];
    u32 mFirst = 0;
    u32 mCount = 0;
};

/// Call it each frame with the source's position in the world.
void UpdateGlowTrail(ScreenTrail &trail, const Vector3 &source);

/// texture: a glowing one from the GUI's table.
void DrawScreenTrail(const ScreenTrail &trail, i32 texture);
}
