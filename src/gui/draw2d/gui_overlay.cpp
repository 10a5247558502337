#include "gui/draw2d/gui_overlay.h"

#include "core/text/name_hash.h"
#include "entity/messages/message_ids.h"
#include "entity/messages/system_messages.h"
#include "gui/draw2d/console_panel.h"
#include "gui/draw2d/overlay_quad.h"
#include "gui/draw2d/pointer_cursor.h"
#include "gui/draw2d/screen_bars.h"
#include "gui/draw2d/teleport_fade.h"
#include "gui/gui.h"
#include "render/core/passes.h"
#include "render/core/render_textures.h"
#include "render/core/renderer.h"
#include "render/core/targets.h"
#include "resources/data_names.h"

namespace Kovra
{
OverlayHooks gOverlayHooks;

void Start2dOverlay()
{
    gGUIHooks.mCreateOutputTexture = [] { return gGuiRenderTexture.Create(); };
    gGUIHooks.mFlushOverlayDrawing = FlushOverlayDrawing;
    gGUIHooks.mResetScissorRect = ResetScissorRect;
    SetEngineMessageHandler(MessageId::TeleportPlayers, HandleTeleportMessage);
    StartConsolePanel();
    const NameHash arrow = HashNameNoExtension(Names::kPointerTexture);
    RegisterCursor(arrow, {.mHotSpot = {5, 5}, .mTexture = arrow});
    SelectCursor(arrow);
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

void DrawGUIOverlay(bool intoTexture)
{
    if (!IsRenderFeatureOn(RenderFeature::GUI))
    {
        return;
    }
    FlushOverlayDrawing();
    if (!intoTexture)
    {
        ResolveSupersampling();
    }
    const bool isHUDShown = IsRenderFeatureOn(RenderFeature::HUD);
    SetHUDPagesShown(isHUDShown);
    if (isHUDShown && !intoTexture)
    {
        Run(gOverlayHooks.mDrawMarkers);
    }
    if (DrawOpenPages(intoTexture))
    {
        DrawAspectBars();
    }
    if (!intoTexture)
    {
        DrawCursor();
    }
    FlushOverlayDrawing();
}

void GuiDrawPass()
{
    DrawGUIOverlay();
    Run(gOverlayHooks.mDrawSubtitles);
}

void GuiTexturePass()
{
    if (gGuiRenderTexture.Exists())
    {
        const MenuPage *page = FindActiveModalPage();
        const Vector4 colour = page ? page->mClearColour : Vector4{0, 0, 0, 1};
        const RenderSizeScope size(1280, 720);
        gGuiRenderTexture.Activate();
        gGuiRenderTexture.BeginDraw({colour.x, colour.y, colour.z, colour.w});
        DrawGUIOverlay(true);
        gGuiRenderTexture.EndDraw();
    }
}

bool IsMenuPageShown(NameHash page, bool failsIfClosing, bool needsActive)
{
    return IsMenuPageOpen(page) && !(failsIfClosing && IsMenuPageClosing(page)) &&
           (!needsActive || IsMenuPageListedOpen(page));
}

bool IsInGameMenuPageShown(bool failsIfClosing, bool needsActive)
{
    static constexpr NameHash kPages[] = {0x25AF8B28, 0x95F5FC00, 0x30CFC51C, 0xCAD7D594};
    for (const NameHash page : kPages)
    {
        if (IsMenuPageShown(page, failsIfClosing, needsActive))
        {
            return true;
        }
    }
    return false;
}

bool DrawMenuFrame()
{
    const bool isPaused = gOverlayHooks.mIsPauseMenuShown && gOverlayHooks.mIsPauseMenuShown();
    if (!isPaused && !IsInGameMenuPageShown(true, true))
    {
        return false;
    }
    FillScreen(0);
    GuiDrawPass();
    DrawConsolePass();
    return true;
}
}
