#pragma once

// The pictures that a frame is drawn into. All of them have the render size: the window's size times the scale.
//
//   G-buffer 0..2   light, surface, albedo (see shaders/shared.hlsli); the lights add to the first
//   depth           with stencil, cleared when the frame begins
//   output target   what the player sees: tone mapping writes it first, then screen effects and 2D layers draw on it
//
// With supersampling the finished scene is copied down to a picture of the window's size; the 2D layers draw on that
// one. GetOutputTarget always answers with the right one, so ask for it where it is used.
//
// Main thread. Targets change between frames only: keep none across frames, or make yours again in a resize listener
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

/// Null views on failure.
void CreateTextureViews(TextureViews &views, const TextureDesc &desc);

/// In pixels.
struct FrameSize
{
    i32 mWindowWidth = 0; // the picture that is shown
    i32 mWindowHeight = 0;
    f32 mScale = 1; // of supersampling
    i32 mWidth = 0; // what is drawn in now
    i32 mHeight = 0;
    f32 mHalfWidth = 0;
    f32 mHalfHeight = 0;
};

const FrameSize &GetFrameSize();

/// Within a frame, while it lives: the render size is that of a target of your own, and the 2D layers are laid out for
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

// To draw into.
TextureView *GetOutputTarget();       ///< Converts linear colours to sRGB.
TextureView *GetOutputTargetLinear(); ///< Takes them as they are.
TextureView *GetGBufferTarget(u32 index);
TextureView *GetDepthTarget();
TextureView *GetReadOnlyDepthTarget(); ///< For tests of depth and stencil while a shader reads GetDepthView.

// To read.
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

/// For drawing that bends what is behind it: takes a copy of the scene as it is now, which GetSceneCopyView then gives
/// until the frame ends. False when there is none.
bool PrepareSceneCopy();
TextureView *GetSceneCopyView();
}
