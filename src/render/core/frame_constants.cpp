/*
 * Turns the current view and the render size into the constants that shaders read, and keeps them
 * in one buffer bound to the vertex and pixel stages. MakeFrameConstants only computes,
 * UpdateFrameConstants uploads its result, and RefreshFrameConstantsIfDirty decides whether an
 * upload is due. The buffer has to be created before the first upload.
 */
#include "render/core/frame_constants.h"

#include "platform/graphics/graphics.h"
#include "render/core/frame_state.h"
#include "render/core/targets.h"
#include "render/core/view.h"

#include <cstring>

namespace Kovra
{
static Ref<GraphicsBuffer> sBuffer;

/// Depth is 0 at the near distance and 1 at the far one. The world's y points down, that of clip space up.
static Matrix4 MakeProjection(const RenderView &view)
{
    // The far distance must be greater than the near one. With 1 and 101 this is 1.01: depth 1
    // gives (1.01 - 1.01) / 1 = 0, and depth 101 gives (102.01 - 1.01) / 101 = 1.
    const f32 depthScale = view.mFar / (view.mFar - view.mNear);
    return {{{view.mHorizontal.mScale, 0, 0, 0},
             {0, -view.mVertical.mScale, 0, 0},
             {0, 0, depthScale, 1},
             {0, 0, -view.mNear * depthScale, 0}}};
}

FrameConstants MakeFrameConstants(const RenderView &view, i32 width, i32 height)
{
    const f32 depthScale = view.mFar / (view.mFar - view.mNear);
    FrameConstants constants;
    constants.mInverseView = GetViewWorldMatrix(view);
    constants.mView = InvertRigidAffine(constants.mInverseView);
    constants.mProjection = MakeProjection(view);
    constants.mViewProjection = constants.mView * constants.mProjection;
    constants.mInverseProjection = InvertMatrix4(constants.mProjection);
    // The inverse of a product is the product of the inverses in reverse order.
    constants.mInverseViewProjection = constants.mInverseProjection * constants.mInverseView;
    constants.mCameraPosition = view.mPosition;
    constants.mPixelSize = {1 / static_cast<f32>(width), 1 / static_cast<f32>(height)};
    constants.mDepthUnpack = {view.mNear * depthScale, depthScale};
    for (u32 side = 0; side < RenderView::SideCount; ++side)
    {
        const Vector3 &normal = view.mPlaneNormals[side];
        // With w as the negative distance, dot(normal, point) + w is positive for a point outside
        // this plane.
        constants.mFrustumPlanes[side] = {normal.x, normal.y, normal.z, -view.mPlaneDistances[side]};
    }
    return constants;
}

void UpdateFrameConstants()
{
    // Discard gives up the old contents, so the whole structure has to be written each time.
    void *memory = gContext ? gContext->MapBuffer(sBuffer, MapMode::Discard) : nullptr;
    if (memory)
    {
        const FrameSize &size = GetFrameSize();
        const FrameConstants constants = MakeFrameConstants(GetCurrentView(), size.mWidth, size.mHeight);
        std::memcpy(memory, &constants, sizeof(constants));
    }
}

void RefreshFrameConstantsIfDirty()
{
    // The flags cannot tell which of several views was uploaded last, so with more than one the
    // constants are written on each call.
    if (IsViewChanged() || IsFrameSizeChanged() || GetViewCount() > 1)
    {
        UpdateFrameConstants();
        ClearViewChanged();
        ClearFrameSizeChanged();
    }
}

void BindFrameConstants()
{
    gContext->SetConstants(ShaderStage::Vertex, 0, sBuffer);
    gContext->SetConstants(ShaderStage::Pixel, 0, sBuffer);
}

bool CreateFrameConstants()
{
    sBuffer = GraphicsDevice::CreateBuffer(sizeof(FrameConstants), kBindConstant, BufferUsage::Dynamic);
    return sBuffer != nullptr;
}

void ReleaseFrameConstants()
{
    sBuffer = nullptr;
}
}
