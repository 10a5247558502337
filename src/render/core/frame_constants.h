#pragma once

// Constants that every shader reads at b0: the current view and the size of the picture. See shaders/shared.hlsli.

#include "core/maths/matrix.h"

#include <cstddef>

namespace Kovra
{
struct RenderView;

struct FrameConstants
{
    Matrix4 mView; // matrices are used as mul(v, M)
    Matrix4 mProjection;
    Matrix4 mViewProjection;
    Matrix4 mInverseView;
    Matrix4 mInverseProjection;
    Matrix4 mInverseViewProjection;
    Vector3 mCameraPosition;
    f32 mUnused = 0;
    Vector2 mPixelSize;        // 1 / width, 1 / height
    Vector2 mDepthUnpack;      // view depth = x / (y - stored depth)
    Vector4 mFrustumPlanes[6]; // outward normal, -distance; the sixth is zero
};
static_assert(sizeof(FrameConstants) == 512 && offsetof(FrameConstants, mPixelSize) == 400);

/// width, height: of the picture, in pixels. Any thread.
FrameConstants MakeFrameConstants(const RenderView &view, i32 width, i32 height);

// Within a frame, or holding the render lock.

/// Uploads the constants of the current view.
void UpdateFrameConstants();

/// Updates them if the view or the render size has changed. Costs nothing otherwise.
void RefreshFrameConstantsIfDirty();

/// Rebinds them at b0, where all shaders expect them.
void BindFrameConstants();
}
