/*
 * Keeps the cameras in sViews and works out from their angles and position the planes that CanSee
 * tests. The setters for position, angles, depth range and viewport act on the view that sView
 * points to; SelectView moves it together with sViewIndex. Rotation and field of view rebuild the
 * planes, while a new position changes only their distances. sChanged is one flag for all views
 * and stays set until ClearViewChanged.
 */
#include "render/core/view.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
// The cotangent of half of 46.7 degrees: that field of view has a level-of-detail factor of 1.
static constexpr f32 kLodFovFactor = 2.316845f;

static RenderView sViews[kMaxViews];
static RenderView *sView = &sViews[0];
static u32 sViewIndex = 0;
static u32 sViewCount = 1;
static bool sChanged = true;
// Initialised at compile time, so the constructors of sViews can read it although it is declared
// after them.
static f32 sDisplayAspect = 4.0f / 3;

static HalfAngle MakeHalfAngle(f32 angle)
{
    // The angle must lie between 0 and 90 degrees, both excluded, as the reciprocals have no
    // finite value at the ends. 45 degrees gives a tangent of 1 and an inverse cosine of 1.414.
    const f32 tangent = std::tan(angle);
    return {angle, 1 / std::cos(angle), tangent, 1 / tangent};
}

RenderView::RenderView()
{
    SetVerticalFov(kDefaultVerticalFov, 1);
}

void RenderView::SetViewRotation(const Matrix3 &orientation)
{
    const f32(&m)[3][3] = orientation.m;
    const f32 sine = -m[1][2];
    // Rounding can push the sine past 1, where asin gives NaN. At a pitch of 90 degrees yaw and
    // roll turn about the same axis, so yaw takes both: yaw 30 with roll 10 becomes yaw 20 with
    // roll 0.
    if (sine >= 1)
    {
        mPitch = kPi / 2;
        mYaw = std::atan2(m[0][1], m[2][1]);
        mRoll = 0;
    }
    else if (sine <= -1)
    {
        mPitch = -kPi / 2;
        mYaw = std::atan2(-m[2][0], m[0][0]);
        mRoll = 0;
    }
    else
    {
        mPitch = std::asin(sine);
        mYaw = std::atan2(m[0][2], m[2][2]);
        mRoll = std::atan2(m[1][0], m[1][1]);
    }
    mOrientation = orientation;
    mRotation = QuaternionFromMatrix3(orientation);
    UpdateViewPlanes();
}

void RenderView::SetPosition(const Vector3 &position)
{
    mPosition = position;
    for (u32 side = 0; side < SideCount; ++side)
    {
        mPlaneDistances[side] = Dot3(mPlaneNormals[side], position);
    }
}

void RenderView::SetVerticalFov(f32 angle, f32 aspectFactor)
{
    mAspect = sDisplayAspect * aspectFactor;
    mInverseAspect = 1 / mAspect;
    mVertical = MakeHalfAngle(angle / 2);
    // At 16:9 and 60 degrees vertically, 1.7778 * 0.5774 = 1.0264 gives a half angle of about 45.7
    // degrees.
    mHorizontal = MakeHalfAngle(std::atan(mAspect * mVertical.mTangent));
    // Narrow views get a smaller factor: 20 degrees gives 0.1763 * 2.3168 = 0.41. Wide ones stay
    // at 1.
    mLodFactor = std::min(mVertical.mTangent * kLodFovFactor, 1.0f);
    UpdateViewPlanes();
}

void RenderView::SetHorizontalFov(f32 angle, f32 aspectFactor)
{
    SetVerticalFov(2 * std::atan(std::tan(angle / 2) / (sDisplayAspect * aspectFactor)), aspectFactor);
}

void RenderView::UpdateViewPlanes()
{
    const Vector3 right = mOrientation.GetRight();
    const Vector3 down = mOrientation.GetDown();
    const Vector3 forward = mOrientation.GetForward();
    // Gives a normal of length 1 that points out of the view: outwards * cosine - forward * sine.
    // At 45 degrees that is 0.707 of each.
    const auto makeSide = [&forward](const Vector3 &outwards, const HalfAngle &half)
    { return (outwards - forward * half.mTangent) / half.mInverseCosine; };
    mPlaneNormals[Near] = -forward;
    mPlaneNormals[Left] = makeSide(-right, mHorizontal);
    mPlaneNormals[Right] = makeSide(right, mHorizontal);
    mPlaneNormals[Bottom] = makeSide(down, mVertical);
    mPlaneNormals[Top] = makeSide(-down, mVertical);
    for (u32 side = 0; side < SideCount; ++side)
    {
        const Vector3 &normal = mPlaneNormals[side];
        // The dot product of this and a box's half size tells how far the box reaches towards the
        // plane.
        mAbsoluteNormals[side] = {std::abs(normal.x), std::abs(normal.y), std::abs(normal.z)};
        // The planes run through the camera's position; mNear and mFar play no part.
        mPlaneDistances[side] = Dot3(normal, mPosition);
    }
}

bool RenderView::CanSee(const Vector3 &point) const
{
    for (u32 side = 0; side < SideCount; ++side)
    {
        // A point exactly on a plane still counts as seen.
        if (Dot3(mPlaneNormals[side], point) > mPlaneDistances[side])
        {
            return false;
        }
    }
    return true;
}

void SetUpMainView()
{
    for (RenderView &view : sViews)
    {
        view = {};
    }
    sView = &sViews[0];
    sViewIndex = 0;
    sViewCount = 1;
    sChanged = true;
}

const RenderView &GetCurrentView()
{
    return *sView;
}

u32 GetCurrentViewIndex()
{
    return sViewIndex;
}

u32 GetViewMask()
{
    return 1u << sViewIndex;
}

u32 GetViewCount()
{
    return sViewCount;
}

void SetViewCount(u32 count)
{
    sViewCount = std::clamp(count, 1u, kMaxViews);
}

const RenderView &GetView(u32 index)
{
    return sViews[index < kMaxViews ? index : 0];
}

bool IsViewActive(u32 index)
{
    return index < kMaxViews && sViews[index].mEnabled;
}

void SetViewActive(u32 index, bool active)
{
    if (index < kMaxViews)
    {
        sViews[index].mEnabled = active;
    }
}

void SelectView(u32 index)
{
    if (index != sViewIndex && index < kMaxViews)
    {
        sViewIndex = index;
        sView = &sViews[index];
        sChanged = true;
    }
}

void SetCurrentView(const RenderView &view)
{
    *sView = view;
    sChanged = true;
}

void SetViewPosition(const Vector3 &position, bool exact)
{
    constexpr f32 kLeastSquaredChange = 1e-6f;
    const Vector3 change = position - sView->mPosition;
    // Without exact, steps shorter than 0.001 are skipped. They are measured from the stored
    // position, so slow movement adds up and gets through.
    if (exact ? !(position == sView->mPosition) : Dot3(change, change) >= kLeastSquaredChange)
    {
        sView->SetPosition(position);
        sChanged = true;
    }
}

void SetViewOrientation(const Matrix3 &orientation, bool exact)
{
    constexpr f32 kLeastChange = 1e-6f;
    const f32 *before = &sView->mOrientation.m[0][0];
    const f32 *after = &orientation.m[0][0];
    if (exact ? !std::equal(before, before + 9, after)
              : !Matrix3x3NearlyEqual(sView->mOrientation, orientation, kLeastChange))
    {
        sView->SetViewRotation(orientation);
        sChanged = true;
    }
}

void SetViewVerticalFov(f32 angle, f32 aspectFactor)
{
    sView->SetVerticalFov(angle, aspectFactor);
    sChanged = true;
}

void SetViewHorizontalFov(f32 angle, f32 aspectFactor)
{
    sView->SetHorizontalFov(angle, aspectFactor);
    sChanged = true;
}

static void ChangeViewValue(f32 &value, f32 wanted)
{
    // Uses |= so that an equal value doesn't wipe out a change noted earlier.
    sChanged |= value != wanted;
    value = wanted;
}

void SetViewNear(f32 near)
{
    ChangeViewValue(sView->mNear, near);
}

void SetViewFar(f32 far)
{
    ChangeViewValue(sView->mFar, far);
}

void ResetViewDepthRange()
{
    SetViewNear(0.1f);
    SetViewFar(2000);
}

void SetViewViewport(const Rect &viewport)
{
    sChanged |= !(viewport.mMin == sView->mViewport.mMin && viewport.mMax == sView->mViewport.mMax);
    sView->mViewport = viewport;
}

void CopyViewTuningIn(const ViewTuningBlock &tuning)
{
    sView->mTuning = tuning;
}

Matrix4 GetViewWorldMatrix(const RenderView &view)
{
    return MakeTransform(view.mOrientation, view.mPosition);
}

bool IsViewChanged()
{
    return sChanged;
}

void ClearViewChanged()
{
    sChanged = false;
}

f32 GetDisplayAspect()
{
    return sDisplayAspect;
}

void SetDisplayAspect(f32 aspect)
{
    // Views keep their old aspect until their field of view is set again or SetUpMainView resets
    // them.
    sDisplayAspect = aspect;
}
}
