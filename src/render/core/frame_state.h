#pragma once

// State of the running frame and the targets. Private to this folder.

#include "platform/graphics/graphics.h"

namespace Kovra
{
struct FrameState
{
    bool mIsHdrScene = false;          // the scene is in the G-buffer, and tone mapping is still to come
    bool mIsResolved = false;          // with supersampling: the picture already has the window's size
    TextureView *mSceneCopy = nullptr; // null until one is taken in this frame
};
extern FrameState gFrameState;

// Resources that live as long as the device.
[[nodiscard]] bool CreateFrameConstants();
void ReleaseFrameConstants();
[[nodiscard]] bool CreateSharedStates();
void ReleaseSharedStates();
void CreateFrameQueries();
void ReleaseFrameQueries();

/// A colour texture that is read and written as sRGB or as plain bytes.
struct ColourPicture
{
    Ref<TextureView> mTarget;
    Ref<TextureView> mTargetLinear;
    Ref<TextureView> mView;
    Ref<TextureView> mViewLinear;
};
[[nodiscard]] bool CreateColourPicture(ColourPicture &picture, u32 width, u32 height);

/// width, height: of the window, in pixels. Returns false if out of memory: then try another size.
[[nodiscard]] bool CreateSizeDependentTargets(i32 width, i32 height, f32 scale);
void ReleaseSizeDependentTargets();

/// Call these before and after the swap chain gets a new back buffer.
void ForgetBackBuffer();
void FindBackBuffer();

/// Returns the render size for a size of the window, with supersampling.
i32 GetScaledSize(i32 windowSize);

/// Sets the size for drawing into another target.
void SetRenderSize(i32 width, i32 height);
bool IsFrameSizeChanged(); ///< Since the frame constants were last written.
void ClearFrameSizeChanged();

/// Adapts shaders, scissor and 2D layers to the render size.
void LayOutForRenderSize();

/// Draws the finished picture into the back buffer.
void CopySceneToBackBuffer();
void CopyWithGamma(TextureView *source, TextureView *target, i32 width, i32 height, f32 gamma);

void StartDisplay();
void StopDisplay();

/// Each frame, before anything is drawn: reacts to changes of the window.
void FollowWindow();

// Render passes, see passes.cpp.
void BindGBufferPass();
void EndHdrScenePass();
}
