#pragma once

// The cameras that a frame is drawn for. Everything that culls, projects or picks a level of detail reads the current
// view. Cameras write it each frame; an unchanged value costs a comparison.
//
//     SetViewPosition(position);
//     SetViewOrientation(orientation);
//     SetViewVerticalFov(angle);
//     ... if (GetCurrentView().CanSee(point))
//
// The columns of an orientation point right, DOWN and forward on the screen.
//
// The main thread writes; jobs that it waits for may read.

#include "core/maths/geometry.h"

namespace Kovra
{
inline constexpr u32 kMaxViews = 4;

/// From top to bottom, in radians.
inline constexpr f32 kDefaultVerticalFov = 1.1780972f;

/// How tone mapping and bloom treat the picture. Level data and blueprints hold the same 17 words.
struct ViewTuningBlock
{
    // The metered part of the picture: -1 to 1 from left to right and from bottom to top.
    f32 mMeterLeft = -0.9f;
    f32 mMeterBottom = -0.9f;
    f32 mMeterRight = 0.9f;
    f32 mMeterTop = 0.9f;

    f32 mKeyValue = 0.18f;
    f32 mAdaptationRate = 0.5f;
    f32 mMinLuminance = 0.2f;
    f32 mMaxLuminance = 10;
    f32 mWhitePoint = 3;
    f32 mBlackLevel = 0;
    f32 mFixedLuminance = 0.18f; // without dynamic exposure
    bool mDynamicExposure = true;
    bool mBloomEnabled = true;
    u8 mUnused[2] = {};

    f32 mBloomParam0 = 2.5f;
    f32 mBloomIntensity = 0.1f;
    f32 mBloomParam2 = 0.6f;
    u32 mBloomPasses = 6;
    f32 mBloomParam1 = 0.85f;
};
static_assert(sizeof(ViewTuningBlock) == 17 * 4);

/// Half of a field of view, with derived values.
struct HalfAngle
{
    f32 mAngle = 0; // radians
    f32 mInverseCosine = 1;
    f32 mTangent = 0;
    f32 mScale = 1; // 1 / tangent: from the slope of a ray to -1 to 1 on the screen
};

struct RenderView
{
    enum Side : u32
    {
        Near,
        Left,
        Right,
        Bottom,
        Top,
        SideCount, // there is no far side
    };

    RenderView();

    /// Stores the orientation and everything derived from it.
    void SetViewRotation(const Matrix3 &orientation);

    void SetPosition(const Vector3 &position);

    /// `aspectFactor`: aspect ratio of the target, relative to the display's.
    void SetVerticalFov(f32 angle, f32 aspectFactor);
    void SetHorizontalFov(f32 angle, f32 aspectFactor);

    void UpdateViewPlanes();

    bool CanSee(const Vector3 &point) const;

    Vector3 mPosition;
    Matrix3 mOrientation;
    f32 mPitch = 0; // radians, as MatrixFromEulerAngles takes them
    f32 mYaw = 0;
    f32 mRoll = 0;
    Quaternion mRotation;
    Rect mViewport; // fractions of the picture

    // Outward normals. A point lies inside where normal . point <= distance.
    Vector3 mPlaneNormals[SideCount];
    Vector3 mAbsoluteNormals[SideCount]; // for boxes
    f32 mPlaneDistances[SideCount] = {};

    f32 mFar = 2000;
    f32 mNear = 0.1f;
    f32 mAspect = 4.0f / 3; // width / height
    f32 mInverseAspect = 0.75f;
    HalfAngle mHorizontal;
    HalfAngle mVertical;
    f32 mLodFactor = 1; // scales distances: below 1 in a narrow view, which magnifies distant things
    bool mEnabled = true;
    ViewTuningBlock mTuning;
};

/// Start-up: resets all views to the default field of view and selects the first one.
void SetUpMainView();

const RenderView &GetCurrentView();
u32 GetCurrentViewIndex();
u32 GetViewMask(); ///< The bit of the current view.

/// Views in use in this frame, counted from index 0.
u32 GetViewCount();
void SetViewCount(u32 count);
const RenderView &GetView(u32 index);
bool IsViewActive(u32 index);
void SetViewActive(u32 index, bool active);

void SelectView(u32 index);

/// Replaces the current view, for instance to restore it.
void SetCurrentView(const RenderView &view);

// These change the current view. Without `exact`, they ignore changes below a millimetre, or a millionth in a
// direction.
void SetViewPosition(const Vector3 &position, bool exact = false);
void SetViewOrientation(const Matrix3 &orientation, bool exact = false);
void SetViewVerticalFov(f32 angle, f32 aspectFactor = 1);
void SetViewHorizontalFov(f32 angle, f32 aspectFactor = 1);
void SetViewNear(f32 near);
void SetViewFar(f32 far);
void ResetViewDepthRange();
void SetViewViewport(const Rect &viewport);
void CopyViewTuningIn(const ViewTuningBlock &tuning);

/// Returns the matrix from view space to the world, as shaders read it.
Matrix4 GetViewWorldMatrix(const RenderView &view);

/// Returns true if the view has changed since the frame constants were last written.
bool IsViewChanged();
void ClearViewChanged();

/// Width / height of the picture. Views use it when their field of view is set.
f32 GetDisplayAspect();
void SetDisplayAspect(f32 aspect);
}
