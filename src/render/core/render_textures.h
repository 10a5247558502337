#pragma once

// The renderer's part of textures: start-up, streaming in each frame, and the menus as a texture. For the view that is
// drawn for a texture index see resources/textures/texture_views.h.
//
// Main thread.

#include "render/core/targets.h"

namespace Kovra
{
struct RenderView;
struct StreamingView;

/// Start-up, after InitRenderer. Ends the program if the device can't create a texture.
void StartRenderTextures();
/// Shut-down, before the renderer's.
void StopRenderTextures();

// Render passes.
void TextureStreamingPass();
void TextureStreamingWaitPass();

/// For PrefetchLevelTextures.
StreamingView GetStreamingView(const RenderView &view);

/// Lets the front end show its menus on a screen in the world. They are drawn into this texture, which replaces the one
/// that the screen's material names until the end of the frame.
///
///     gGuiRenderTexture.Activate();
///     gGuiRenderTexture.BeginDraw(colour);
///     ... draw the menus
///     gGuiRenderTexture.EndDraw();
class GuiRenderTexture
{
public:
    /// Returns false if the device can't create it. Once created, it stays until ReleaseResources.
    [[nodiscard]] bool Create(u32 width = 1280, u32 height = 720);
    void ReleaseResources();
    bool Exists() const { return mViews.mTexture != nullptr; }

    /// Does nothing if no texture has that name.
    void Activate();
    void Deactivate();

    /// Binds and clears it.
    void BeginDraw(const f32 (&colour)[4]);
    /// Leaves no target bound.
    void EndDraw();

private:
    TextureViews mViews;
    i32 mTexture = -1; // index of the texture that it replaces now
    Viewport mSavedViewport;
};
extern GuiRenderTexture gGuiRenderTexture;

/// Called at the end of each frame.
void DeactivateGuiRenderTexture();
}
