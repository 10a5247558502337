#include "frontend/hud/awareness_ring.h"

#include "core/maths/scalar.h"
#include "core/time/frame_timer.h"
#include "frontend/hud/hud_state.h"
#include "frontend/hud/player_hud.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/objects/model_row.h"
#include "play/game_settings.h"
#include "render/core/passes.h"
#include "render/core/view.h"
#include "render/materials/material_drawing.h"
#include "render/materials/stencil_marks.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr NameHash kModel = HashName("AwarenessMeter");
static constexpr NameHash kHasRing = HashName("HasAwarenessMeter"); // truth value of the actors' blueprint

static ModelRow sRing;
static f32 sTiltTime; // seconds

/// Tilts the ring towards a camera that looks down on it. Between the two angles it keeps its tilt.
static Matrix3 GetRingOrientation(const Vector3 &forward)
{
    constexpr f32 kMost = 10 * kDegree, kTime = 1; // seconds
    constexpr f32 kFrom = 14 * kDegree, kBelow = 12.5f * kDegree;
    if (!gHUD.mTurnsAwareness)
    {
        return {};
    }
    const f32 down = std::atan2(Dot3(forward, -kWorldUp), std::hypot(forward.x, forward.z));
    const f32 step = down >= kFrom ? gFrameTimer.mScaledFrameTime : down <= kBelow ? -gFrameTimer.mScaledFrameTime : 0;
    sTiltTime = std::clamp(sTiltTime + step, 0.0f, kTime);
    const f32 tilt = kMost * sTiltTime / kTime;
    const Vector3 ahead = Normalised(Vector3{forward.x, 0, forward.z});
    return BasisFromDirection(kWorldUp * std::cos(tilt) - ahead * std::sin(tilt), ahead);
}

/// Returns the player's model, or null while there is no ring around it.
static ModelInstance *FindPlayerModel()
{
    const PlayerHUD *hud = GetPlayerHUD();
    ActorClient *player =
        hud && gHUD.mIsEnabled && !gGameSettings.mIsBenchmark ? FindActorClient(hud->GetOwnerId()) : nullptr;
    if (player && !GetBlueprintBool(GetActorBlueprint(), kHasRing, true))
    {
        gHUD.mShowsAwareness = false;
    }
    const bool isSeen =
        player && player->IsAlive() && gHUD.mShowsAwareness && !gHUD.mIsInScope && !gHUD.mUsesBinoculars;
    return isSeen ? player->GetModel() : nullptr;
}

static void DrawAwarenessRing()
{
    ModelInstance *player = FindModelResource(kModel) ? FindPlayerModel() : nullptr;
    if (!player)
    {
        return;
    }
    const Matrix3 orientation = GetRingOrientation(GetCurrentView().mOrientation.GetForward());
    gMaterialDrawHook = StencilMarkHook;
    SetStencilMarkOverride(true);
    player->UpdateModelInstance(ModelInstance::OnlyItself);
    SetStencilMarkOverride(false);
    for (const StencilMarkMode mode : {StencilMarkMode::WhereUnmarked, StencilMarkMode::WhereMarked})
    {
        SetStencilMarkMode(mode);
        sRing.Draw(0, kModel, player->GetPosition(), orientation);
    }
    SetStencilMarkMode(StencilMarkMode::Mark);
    gMaterialDrawHook = nullptr;
}

void StartAwarenessRing()
{
    InsertRenderPassAfter(kPassObjects, kModel, DrawAwarenessRing);
}

void ClearAwarenessRing()
{
    sRing.Clear();
    sTiltTime = 0;
}
}
