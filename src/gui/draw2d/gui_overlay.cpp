/*
 * Draws the open menu and HUD pages, on the screen or into a texture, and lets the mouse reach
 * pages that a light projects into the world. DrawGUIOverlay is the common core: GuiDrawPass runs
 * it for the screen and GuiTexturePass for gGuiRenderTexture. PickProjectedGui then follows the
 * pointer's ray to the static world and goes through the projecting light to a pixel of the page.
 * DrawMenuFrame and DrawMenusAlone draw menus without a world. The functions in gOverlayHooks are
 * looked up at each use.
 */
#include "gui/draw2d/gui_overlay.h"

#include "core/input/pointer.h"
#include "core/text/name_hash.h"
#include "entity/messages/message_ids.h"
#include "entity/messages/system_messages.h"
#include "gui/draw2d/console_panel.h"
#include "gui/draw2d/overlay_quad.h"
#include "gui/draw2d/pointer_cursor.h"
#include "gui/draw2d/screen_bars.h"
#include "gui/draw2d/teleport_fade.h"
#include "gui/gui.h"
#include "physics/collision/ray_cast.h"
#include "render/core/passes.h"
#include "render/core/render_textures.h"
#include "render/core/renderer.h"
#include "render/core/targets.h"
#include "render/core/view.h"
#include "render/lights/render_light.h"
#include "resources/data_names.h"

#include <algorithm>

namespace Kovra
{
OverlayHooks gOverlayHooks;

void Start2dOverlay()
{
    SetEngineMessageHandler(MessageId::TeleportPlayers, HandleTeleportMessage);
    StartConsolePanel();
    const NameHash arrow = HashNameNoExtension(Names::kPointerTexture);
    // Must come before SelectCursor, which ignores a name that isn't registered. The hot spot
    // shifts the picture 5 pixels left and up, so that its pixel (5, 5) lies on the pointer.
    RegisterCursor(arrow, {.mHotSpot = {5, 5}, .mTexture = arrow});
    SelectCursor(arrow);
}

void Shutdown2dOverlay()
{
    ShutdownPointerCursors();
}

void DrawGUIOverlay(bool intoTexture)
{
    if (!IsRenderFeatureOn(RenderFeature::GUI))
    {
        return;
    }
    // Quads queued so far have to reach the target before the resolve works on it.
    FlushOverlayDrawing();
    if (!intoTexture)
    {
        ResolveSupersampling();
    }
    const bool isHUDHidden = gOverlayHooks.mIsHUDHidden && gOverlayHooks.mIsHUDHidden();
    // Set before the pages are drawn, so that it holds for this very draw. Without a hook the HUD
    // counts as not hidden.
    SetHUDPagesShown(IsRenderFeatureOn(RenderFeature::HUD) && !isHUDHidden);
    if (DrawOpenPages(intoTexture))
    {
        // Drawn after the pages, so that the bars lie over them. The cursor comes later still and
        // stays visible on top of the bars.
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
    if (gOverlayHooks.mShowFilms)
    {
        gOverlayHooks.mShowFilms();
    }
}

/// Finds the place in the world under the pointer. Returns false for the sky.
static bool FindPlaceUnderPointer(Vector3 &outPlace)
{
    const RenderView &view = GetCurrentView();
    const PointerState &pointer = GetPointer();
    // The pointer runs from 0 to 1 across the view: 0.5 gives 0, straight ahead, and 1 gives the
    // whole tangent, the edge of the view.
    const Vector3 way =
        ToWorld(view.mOrientation,
                {(2 * pointer.mX - 1) * view.mHorizontal.mTangent, (2 * pointer.mY - 1) * view.mVertical.mTangent, 1});
    RayHit hit;
    const bool hasHit = RayTestStaticWorld({.mStart = view.mPosition, .mDirection = Normalised(way)}, hit);
    // Means something only after a hit, so callers check the result first.
    outPlace = view.mPosition + Normalised(way) * hit.mDistance;
    return hasHit;
}

/// Finds a projector that projects the menus onto this place.
static const RenderLight *FindMenuProjector(const Vector3 &place)
{
    const i32 menus = GetTextureIndex(HashName("/GUIMenu_Output"));
    for (const auto item : GetRenderLightPool())
    {
        const RenderLight &light = item.mRecord;
        // Without the test for kNoTexture, a light that has no projector texture could match while
        // the menu texture doesn't exist. The first match in the pool wins.
        if (menus != kNoTexture && light.mProjectorTexture == menus && light.Has(RenderLight::Enabled) &&
            light.Has(RenderLight::Projected) && PointInLightFrustum(light, place, 0))
        {
            return &light;
        }
    }
    return nullptr;
}

// Leaves the pointer's pixel position as it was when it returns false.
bool PickProjectedGui()
{
    constexpr f32 kPageAspect = 16.0f / 9;
    Vector3 place;
    const RenderLight *light = FindPlaceUnderPointer(place) ? FindMenuProjector(place) : nullptr;
    if (!light)
    {
        return false;
    }
    const Vector4 onPage = Vector4{place.x, place.y, place.z, 1} * GetWorldToPicture(*light);
    const f32 width = static_cast<f32>(GetFrameSize().mWindowWidth);
    const f32 height = static_cast<f32>(GetFrameSize().mWindowHeight);
    // Pages are laid out for the screen, between bars when that has another shape.
    const f32 pageWidth = std::min(width, height * kPageAspect);
    const f32 pageHeight = std::min(height, width / kPageAspect);
    // Dividing by w gives the place as a fraction of the page. In a window of 2560x1080 the page
    // is 1920 wide between bars of 320, so a fraction of 0.25 becomes pixel 320 + 480 = 800.
    GetPointer().mPixelX = static_cast<i32>((width - pageWidth) / 2 + pageWidth * onPage.x / onPage.w);
    GetPointer().mPixelY = static_cast<i32>((height - pageHeight) / 2 + pageHeight * onPage.y / onPage.w);
    return true;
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
        // The result isn't needed: if no projected menu is hit, the pointer simply keeps its
        // position.
        PickProjectedGui();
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

void DrawMenusAlone()
{
    // No world pass paints over the target here, so it is cleared first. The console comes last
    // and lies over the menus.
    FillScreen(0);
    GuiDrawPass();
    DrawConsolePass();
}

bool DrawMenuFrame()
{
    const bool isPaused = gOverlayHooks.mIsPauseMenuShown && gOverlayHooks.mIsPauseMenuShown();
    // With both flags set, a page that is closing or not yet active doesn't count, so this stops
    // replacing the world as soon as the page begins to close.
    if (!isPaused && !IsInGameMenuPageShown(true, true))
    {
        return false;
    }
    DrawMenusAlone();
    return true;
}
}
