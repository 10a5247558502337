#include "gui/draw2d/gui_overlay.h"

#include "core/text/name_hash.h"
#include "gui/core/virtual_screen.h"
#include "gui/draw2d/captions.h"
#include "gui/draw2d/console_panel.h"
#include "gui/draw2d/fonts.h"
#include "gui/draw2d/overlay_quad.h"
#include "gui/draw2d/pointer_cursor.h"
#include "gui/draw2d/screen_bars.h"
#include "gui/gui.h"
#include "render/core/frame_constants.h"
#include "render/core/passes.h"
#include "render/core/render_textures.h"
#include "render/core/view.h"

namespace Kovra
{
OverlayHooks gOverlayHooks;

void Start2dOverlay()
{
    gGUIHooks.mCreateOutputTexture = [] { return gGuiRenderTexture.Create(); };
    gGUIHooks.mFlushOverlayDrawing = FlushOverlayDrawing;
    gGUIHooks.mResetScissorRect = ResetScissorRect;
    gGUIHooks.mFindFontByName = FindFontByName;
    StartConsolePanel();
    constexpr NameHash kArrow = HashName("\\mouse_pointers\\arrow");
    RegisterCursor(kArrow, {.mHotSpot = {5, 5}, .mTexture = kArrow});
    SelectCursor(kArrow);
}

void Shutdown2dOverlay()
{
    gGUIHooks = {};
    ShutdownPointerCursors();
}

static void Run(void (*step)())
{
    if (step)
    {
        step();
    }
}

void DrawGUIOverlay()
{
    if (!IsRenderFeatureOn(RenderFeature::GUI))
    {
        return;
    }
    FlushOverlayDrawing();
    const bool isHUDShown = IsRenderFeatureOn(RenderFeature::HUD);
    SetHUDPagesShown(isHUDShown);
    if (isHUDShown)
    {
        Run(gOverlayHooks.mDrawMarkers);
    }
    if (DrawOpenPages(false))
    {
        DrawAspectBars();
    }
    DrawCursor();
    FlushOverlayDrawing();
}

void GuiDrawPass()
{
    DrawGUIOverlay();
    Run(gOverlayHooks.mDrawSubtitles);
}

/// Pages are laid out for the size that is drawn in.
static void LayOutFor(i32 width, i32 height, f32 aspect)
{
    SetRenderSize(width, height);
    SetDisplayAspect(aspect);
    RefreshFrameConstantsIfDirty();
    RefreshGuiPageLayout();
    ResetScissorRect();
}

void GuiTexturePass()
{
    const MenuPage *page = FindActiveModalPage();
    if (!gGuiRenderTexture.Exists())
    {
        return;
    }
    const FrameSize before = GetFrameSize();
    const f32 aspect = GetDisplayAspect();
    const Vector4 colour = page ? page->mClearColour : Vector4{0, 0, 0, 1};
    gGuiRenderTexture.Activate();
    gGuiRenderTexture.BeginDraw({colour.x, colour.y, colour.z, colour.w});
    LayOutFor(1280, 720, 1280.0f / 720);
    DrawOpenPages(true);
    FlushOverlayDrawing();
    gGuiRenderTexture.EndDraw();
    LayOutFor(before.mWidth, before.mHeight, aspect);
}

bool DrawMenuFrame()
{
    if (!gOverlayHooks.mIsPauseMenuShown || !gOverlayHooks.mIsPauseMenuShown())
    {
        return false;
    }
    FillScreen(0);
    GuiDrawPass();
    DrawConsolePass();
    return true;
}
}
