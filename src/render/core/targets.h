#pragma once

// The render targets of a frame. All of them have the render size: the window's size times the scale.
//
//   G-buffer 0..2   light, surface, albedo (see shaders/shared.hlsli); the lights add to the first
//   depth           with stencil, cleared when the frame begins
//   output target   what the player sees: tone mapping writes it first, then screen effects and 2D layers draw on it
//
// With supersampling the finished scene is copied down to a picture of the window's size; the 2D layers draw on that
// one. GetOutputTarget always returns the right one, so call it where you need it.
//
// Main thread. Targets change between frames only: keep none across frames, or recreate yours in a resize listener
// (display.h).

#include "platform/graphics/graphics.h"

namespace Kovra
{
/// A texture that is drawn to and read.
struct TextureViews
{
    Ref<Texture> mTexture;
    Ref<TextureView> mShaderView;    // with kBindTexture
    Ref<TextureView> mTargetView;    // with kBindTarget
    Ref<TextureView> mUnorderedView; // with kBindUnordered
};

/// Leaves the views null on failure.
void CreateTextureViews(TextureViews &views, const TextureDesc &desc);

/// In pixels.
struct FrameSize
{
    i32 mWindowWidth = 0; // the picture that is shown
    i32 mWindowHeight = 0;
    f32 mScale = 1; // of supersampling
    i32 mWidth = 0; // of the current target
    i32 mHeight = 0;
    f32 mHalfWidth = 0;
    f32 mHalfHeight = 0;
};

const FrameSize &GetFrameSize();

/// Within a frame: sets the render size to that of your own target during its lifetime, and lays out the 2D layers for
/// it.
class RenderSizeScope
{
public:
    RenderSizeScope(i32 width, i32 height);
    ~RenderSizeScope();
    RenderSizeScope(const RenderSizeScope &) = delete;
    RenderSizeScope &operator=(const RenderSizeScope &) = delete;

private:
    i32 mWidth;
    i32 mHeight;
    f32 mAspect;
};

// Render targets.
TextureView *GetOutputTarget();       ///< Converts linear colours to sRGB.
TextureView *GetOutputTargetLinear(); ///< Stores colours as they are.
TextureView *GetGBufferTarget(u32 index);
TextureView *GetDepthTarget();
TextureView *GetReadOnlyDepthTarget(); ///< For tests of depth and stencil while a shader reads GetDepthView.

// Views for reading.
TextureView *GetSceneColourView();       ///< Gives linear colours.
TextureView *GetSceneColourViewLinear(); ///< Gives the bytes as they are.
TextureView *GetGBufferView(u32 index);
inline TextureView *GetGBuffer1View()
{
    return GetGBufferView(1);
}
inline TextureView *GetGBuffer2View()
{
    return GetGBufferView(2);
}
TextureView *GetDepthView();

/// Copies the current scene, for drawing that distorts it. GetSceneCopyView returns the copy until the frame ends.
/// Returns false if there is none.
bool PrepareSceneCopy();
TextureView *GetSceneCopyView();
}
