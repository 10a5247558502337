#include "frontend/hud/hud_drawing.h"

#include "core/maths/scalar.h"
#include "frontend/hud/awareness_meter.h"
#include "frontend/hud/hud_state.h"
#include "frontend/hud/objective_markers.h"
#include "frontend/hud/player_hud.h"
#include "frontend/hud/screen_place.h"
#include "gui/draw2d/overlay_quad.h"
#include "gui/elements/custom_element.h"
#include "gui/elements/draw_overrides.h"
#include "gui/elements/image_element.h"
#include "render/core/view.h"

#include <cmath>

namespace Kovra
{
static const ImageElement *GetStamp(u32 index)
{
    const CustomElement *element = GetCurrentCustomElement();
    return element ? AsImage(element->GetChild(index)) : nullptr;
}

/// Draws the stamp on the side of the screen that points to `place`, a position in the world.
static void DrawTowards(const ImageElement &stamp, const Vector3 &place, f32 alpha)
{
    const RenderView &view = GetCurrentView();
    const f32 angle = GetHitDirectionAngle(place, view.mPosition, view.mOrientation.GetForward());
    const PictureSize picture = GetPictureSize();
    const Vector2 size = GetRectSize(stamp.GetRect());
    Vector4 colour = stamp.mColour;
    colour.w *= alpha * gHUD.mGlobalAlpha;
    OverlayQuad quad;
    quad.mTexture = stamp.mTexture;
    quad.mColours[0] = PackColourARGB(colour);
    SetOverlayQuadUV(quad, 0, 0, 1, 1);
    SetOverlayQuadRotated(quad, picture.mWidth / 2, picture.mHeight / 2, size.x, size.y, angle);
    SubmitOverlayQuad(quad);
}

bool DrawHitDirections()
{
    const PlayerHUD *hud = GetPlayerHUD();
    const ImageElement *stamp = GetStamp(0);
    if (hud && stamp)
    {
        for (const HitIndicator &hit : hud->GetHits().Get())
        {
            constexpr f32 kFadeOutTime = 0.4f;
            DrawTowards(*stamp, hit.mPlace, ClampToUnit(hit.mTimeLeft / kFadeOutTime));
        }
    }
    return true;
}

bool DrawLowHealth()
{
    constexpr f32 kThreshold = 0.35f; // share of full health
    constexpr f32 kLeast = 0.2f;      // alpha at the threshold
    constexpr f32 kMost = 0.7f;
    const ImageElement *stamp = GetStamp(0);
    if (!stamp || !GetPlayerHUD() || !gHUD.mShowsLowHealth || gHUD.mHealth > kThreshold)
    {
        return true;
    }
    const PictureSize picture = GetPictureSize();
    Vector4 colour = stamp->mColour;
    colour.w *= gHUD.mGlobalAlpha * BlendValue(kMost, kLeast, gHUD.mHealth / kThreshold);
    OverlayQuad quad;
    quad.mTexture = stamp->mTexture;
    quad.mColours[0] = PackColourARGB(colour);
    SetOverlayQuadRect(quad, 0, 0, picture.mWidth, picture.mHeight);
    SetOverlayQuadUV(quad, 0, 0, 1, 1);
    SubmitOverlayQuad(quad);
    return true;
}

/// Returns 1 beside the player, falling to 0 far away.
static f32 GetNearness(const AwarenessIndicator &indicator)
{
    constexpr f32 kExponent = 1.05f, kFarthest = 50; // metres to the power of kExponent
    const f32 distance = Length3(indicator.mPlace - GetPlayerHUD()->GetCharacter().mPosition);
    return ClampToUnit(1 - std::pow(distance, kExponent) / kFarthest) * (1 - indicator.mFadeOut);
}

bool DrawAwarenessMeterOnHUD()
{
    const ImageElement *watches = GetStamp(0);
    const ImageElement *sees = GetStamp(1);
    if (!GetPlayerHUD() || !gHUD.mShowsAwareness || !watches || !sees)
    {
        return true;
    }
    for (const AwarenessIndicator &indicator : GetAwarenessMeter().Get())
    {
        constexpr f32 kLeast = 0.4f; // alpha of an enemy who has just noticed something
        constexpr f32 kFadeInTime = 0.3f;
        gHUD.mAwarenessVision = indicator.mVision;
        gHUD.mAwarenessDistance = GetNearness(indicator);
        gHUD.mAwarenessFadeIn = indicator.mFadeIn;
        gHUD.mAwarenessFadeOut = indicator.mFadeOut;
        const f32 alpha = ClampToUnit(indicator.mFadeIn / kFadeInTime) * (1 - indicator.mFadeOut) *
                          BlendValue(kLeast, 1, indicator.mVision);
        DrawTowards(indicator.mState == AwarenessIndicator::State::Sees ? *sees : *watches, indicator.mPlace, alpha);
    }
    return true;
}

bool DrawImpact()
{
    const ImageElement *stamp = GetStamp(0);
    if (stamp && GetPlayerHUD() && gHUD.mShowsDrop)
    {
        constexpr f32 kHiddenAlpha = 0.4f;
        const PictureSize size = GetPictureSize();
        const Vector2 picture = {size.mWidth, size.mHeight};
        const ScreenPlace place =
            FindScreenPlace(GetCurrentView(), picture, {{}, picture}, GetPlayerHUD()->GetCharacter().mWeapon.mImpact);
        DrawPlaceSign(*stamp, place.mPoint, 0, gHUD.mIsDropHidden ? kHiddenAlpha : 1);
    }
    return true;
}
}
