#pragma once

// Textures as the renderer meets them: their start-up, what it does for their streaming each frame, and the menus as a
// texture. What is drawn for a texture index: resources/textures/texture_views.h.
//
// Main thread.

#include "render/core/targets.h"

namespace Kovra
{
struct RenderView;
struct StreamingView;

/// A step of start-up, after InitRenderer. Ends the program when the device can't make a texture.
void StartRenderTextures();
/// A step of shut-down, before the renderer's.
void StopRenderTextures();

// Passes.
void TextureStreamingPass();
void TextureStreamingWaitPass();

/// For PrefetchLevelTextures.
StreamingView GetStreamingView(const RenderView &view);

/// The front end may show its menus on a screen in the world. They are drawn into this texture, which then stands for
/// the one that the screen's material names, up to the end of the frame.
///
///     gGuiRenderTexture.Activate();
///     gGuiRenderTexture.BeginDraw(colour);
///     ... draw the menus
///     gGuiRenderTexture.EndDraw();
class GuiRenderTexture
{
public:
    /// False when the device can't have it. Once made, it stays until ReleaseResources.
    [[nodiscard]] bool Create(u32 width = 1280, u32 height = 720);
    void ReleaseResources();
    bool Exists() const { return mViews.mTexture != nullptr; }

    /// Does nothing while no texture has that name.
    void Activate();
    void Deactivate();

    /// Binds and clears it.
    void BeginDraw(const f32 (&colour)[4]);
    /// Leaves no target bound.
    void EndDraw();

private:
    TextureViews mViews;
    i32 mTexture = -1; // that shows it now
    Viewport mSavedViewport;
};
extern GuiRenderTexture gGuiRenderTexture;

/// A step of the frame's end.
void DeactivateGuiRenderTexture();
}
