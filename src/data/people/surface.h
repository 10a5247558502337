#pragma once

// The surfaces of characters and their things. Each is a function of (u, v): u runs round it, v along it. The mesh
// samples it coarsely and the texture finely, so they match at every level of detail.

#include "core/maths/vector.h"

#include <functional>
#include <vector>

namespace Kovra
{
/// A cross-section: an oval, or nearly a box.
struct Ring
{
    Vector3 mCentre;
    Vector3 mSide = {1, 0, 0}; // direction of its half width; a unit vector
    Vector3 mFront = {0, 0, 1};
    f32 mWidth = 0.1f; // half, in metres
    f32 mFrontDepth = 0.1f;
    f32 mBackDepth = 0.1f;
    f32 mPower = 2; // 2 is an oval, 5 nearly a box
};

/// Returns a horizontal ring. Widths in centimetres.
Ring LevelRing(f32 height, f32 width, f32 front, f32 back, f32 forward = 0, f32 power = 2);

/// Returns round rings, evenly spaced between two places. Their side points as close to `side` as possible.
std::vector<Ring> LimbRings(const Vector3 &from, const Vector3 &to, std::initializer_list<f32> centimetres,
                            const Vector3 &side = {0, 0, 1});

struct SurfacePoint
{
    Vector3 mPlace;
    Vector3 mNormal; // outwards
};

class Surface
{
public:
    Surface() = default;
    /// from, to: the angles it covers in degrees, from mSide over mFront. A full turn is closed.
    explicit Surface(std::vector<Ring> rings, f32 from = -90, f32 to = 270);

    /// Moves the computed places, for folds, noses or dents. `outwards`: direction from the ring's centre.
    std::function<void(f32 u, f32 v, const Vector3 &outwards, Vector3 &place)> mShape;
    bool mIsInsideOut = false;

    bool IsClosed() const;
    f32 GetLength() const { return mKnots.empty() ? 0 : mKnots.back(); } ///< Metres along it.
    f32 GetGirth() const;                                                ///< Metres round its widest part.

    Vector3 GetPlace(f32 u, f32 v) const;
    SurfacePoint Find(f32 u, f32 v) const;
    Ring FindRing(f32 v) const;

    /// Returns where to cut it into `count` rows: v from 0 to 1. Always includes its rings, because its shape changes
    /// there.
    std::vector<f32> FindRows(u32 count) const;

private:
    std::vector<Ring> mRings;
    std::vector<f32> mKnots; // metres along it, for each ring
    f32 mFrom = 0, mTurn = 0;
    bool mRunsDown = false; // u and v are then oriented the other way round each other
};
}
