#pragma once

// What the files of this folder know about the running frame and the targets, beside what they tell others.

#include "platform/graphics/graphics.h"

namespace Kovra
{
struct FrameState
{
    bool mIsHdrScene = false;          // the scene is in the G-buffer, and tone mapping is still to come
    bool mIsResolved = false;          // with supersampling: the picture has the window's size now
    TextureView *mSceneCopy = nullptr; // taken in this frame
};
extern FrameState gFrameState;

// What lives as long as the device.
[[nodiscard]] bool CreateFrameConstants();
void ReleaseFrameConstants();
[[nodiscard]] bool CreateSharedStates();
void ReleaseSharedStates();
void CreateFrameQueries();
void ReleaseFrameQueries();

/// Read and written as sRGB or as plain bytes.
struct ColourPicture
{
    Ref<TextureView> mTarget;
    Ref<TextureView> mTargetLinear;
    Ref<TextureView> mView;
    Ref<TextureView> mViewLinear;
};
[[nodiscard]] bool CreateColourPicture(ColourPicture &picture, u32 width, u32 height);

/// For a window of this size in pixels. False when there is no memory: then take another size.
[[nodiscard]] bool CreateSizeDependentTargets(i32 width, i32 height, f32 scale);
void ReleaseSizeDependentTargets();

/// Before and after the swap chain gets another picture.
void ForgetBackBuffer();
void FindBackBuffer();

/// The render size that belongs to a size of the window, with supersampling.
i32 GetScaledSize(i32 windowSize);

/// For drawing into a picture of another size.
void SetRenderSize(i32 width, i32 height);
bool IsFrameSizeChanged(); ///< Since the frame constants were last written.
void ClearFrameSizeChanged();

/// Brings shaders, scissor and 2D layers to the render size.
void LayOutForRenderSize();

/// Draws the finished picture into the back buffer.
void CopySceneToBackBuffer();
void CopyWithGamma(TextureView *source, TextureView *target, i32 width, i32 height, f32 gamma);

void StartDisplay();
void StopDisplay();

/// Each frame, before anything is drawn: what the window has done meanwhile.
void FollowWindow();

// Passes, see passes.cpp.
void BindGBufferPass();
void EndHdrScenePass();
}
