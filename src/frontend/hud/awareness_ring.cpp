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

static ModelRow sRing;
static f32 sTilt; // radians

/// Tilts the ring towards a camera that looks down on it. Between the two angles it keeps its tilt.
static Matrix3 TiltRing(const Vector3 &forward)
{
    constexpr f32 kMost = 10 * kDegree; // after a second
    constexpr f32 kFrom = 14 * kDegree, kBelow = 12.5f * kDegree;
    const f32 down = std::atan2(Dot3(forward, -kWorldUp), std::hypot(forward.x, forward.z));
    const f32 speed = down >= kFrom ? kMost : down <= kBelow ? -kMost : 0;
    sTilt = std::clamp(sTilt + speed * gFrameTimer.mScaledFrameTime, 0.0f, kMost);
    const Vector3 ahead = Normalised(Vector3{forward.x, 0, forward.z});
    return BasisFromDirection(kWorldUp * std::cos(sTilt) - ahead * std::sin(sTilt), ahead);
}

static void DrawAwarenessRing()
{
    const PlayerHUD *hud = GetPlayerHUD();
    if (!hud || !gHUD.mIsEnabled || gGameSettings.mIsBenchmark || !FindModelResource(kModel))
    {
        return;
    }
    gHUD.mShowsAwareness &= GetBlueprintBool(GetActorBlueprint(), HashName("HasAwarenessMeter"), true);
    ActorClient *player = FindActorClient(hud->GetOwnerId());
    ModelInstance *model = player && player->IsAlive() ? player->GetModel() : nullptr;
    if (!model || !gHUD.mShowsAwareness || gHUD.mIsInScope || gHUD.mUsesBinoculars)
    {
        return;
    }
    const Matrix3 orientation = gHUD.mTurnsAwareness ? TiltRing(GetCurrentView().mOrientation.GetForward()) : Matrix3();
    gMaterialDrawHook = StencilMarkHook;
    SetStencilMarkOverride(true);
    model->UpdateModelInstance(ModelInstance::OnlyItself);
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
    sTilt = 0;
}
}
