#include "frontend/hud/hud_drawing.h"

#include "ai/characters/character_controller.h"
#include "ai/perception/character_brain.h"
#include "core/maths/scalar.h"
#include "frontend/hud/hud_state.h"
#include "frontend/hud/hud_tuning.h"
#include "frontend/hud/player_hud.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "gui/draw2d/overlay_quad.h"
#include "gui/elements/custom_element.h"
#include "gui/elements/draw_overrides.h"
#include "gui/elements/image_element.h"
#include "render/core/view.h"

namespace Kovra
{
static const ImageElement *GetStamp(u32 index)
{
    const CustomElement *element = GetCurrentCustomElement();
    return element ? AsImage(element->GetChild(index)) : nullptr;
}

/// `place`: in the world.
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

bool DrawHitDirections(bool showHelp)
{
    const PlayerHUD *hud = showHelp ? nullptr : GetPlayerHUD();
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

bool DrawLowHealth(bool showHelp)
{
    constexpr f32 kThreshold = 0.35f; // of his health
    constexpr f32 kLeast = 0.2f;      // alpha at the threshold
    constexpr f32 kMost = 0.7f;
    const ImageElement *stamp = GetStamp(0);
    if (showHelp || !stamp || !GetPlayerHUD() || !gHUD.mShowsLowHealth || gHUD.mHealth > kThreshold)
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

/// What the enemy has seen of him. Null for nothing, and on machines that don't have its mind.
static const PerceptionRecord *FindAwareness(const ActorClient &enemy, EntityId player)
{
    // Only characters have ids of characters, and their minds are of this class.
    AiController *controller = enemy.IsAlive() && !enemy.IsDowned() ? FindAiControllerById(enemy.GetId()) : nullptr;
    CharacterPerceptionBrain *brain =
        controller ? static_cast<CharacterAiController *>(controller)->GetBrain() : nullptr;
    return brain ? brain->GetTargetMemory().FindRecord(player) : nullptr;
}

bool DrawAwarenessMeterOnHUD(bool showHelp)
{
    const ImageElement *noticed = GetStamp(0);
    const ImageElement *hunts = GetStamp(1);
    if (showHelp || !GetPlayerHUD() || !gHUD.mShowsAwareness || !noticed || !hunts)
    {
        return true;
    }
    for (const ActorClient *character : GetActorClients())
    {
        const PerceptionRecord *record = FindAwareness(*character, GetPlayerHUD()->GetOwnerId());
        if (record && record->mState != PerceptionState::Stale)
        {
            const bool isSure = record->mState != PerceptionState::Noticed;
            DrawTowards(isSure ? *hunts : *noticed, character->GetPosition(), 1);
        }
    }
    return true;
}
}
