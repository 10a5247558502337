#include "game/characters/animation_events.h"

#include "animation/clip_tags.h"
#include "effects/effects.h"
#include "game/cameras/shakes/camera_shakes.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/objects/impacts.h"
#include "physics/collision/ray_cast.h"
#include "render/core/view.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
/// Leaves a mark on the ground, with the effect of its surface.
static void StrikeGround(const ActorClient &character, const ModelPlace &place, NameHash effect)
{
    const RayQuery query = {.mStart = place.mPosition + kWorldUp * 0.1f,
                            .mDirection = kWorldDown,
                            .mLength = 1,
                            .mIgnoredEntity = character.GetId()};
    RayHit ground;
    if (RayTestStaticWorld(query, ground))
    {
        SpawnSurfaceDecal(query.mStart + kWorldDown * (0.75f * ground.mDistance),
                          place.mOrientation.GetForward(),
                          ground.mNormal,
                          effect,
                          ground.mSurface,
                          character.GetId());
    }
}

void PlayAnimationEventEffect(NameHash attribute, const ActorClient &character)
{
    constexpr NameHash kCategory = HashName("AnimationEvent");
    constexpr f32 kReach = 15; // metres from the camera
    const NameHash name = GetBlueprintInt(FindObjectBlueprint(character), attribute, 0);
    const Blueprint *event = name ? FindBlueprint(kCategory, name) : nullptr;
    ModelInstance *model = character.GetModel();
    if (!event || !model)
    {
        return;
    }
    const NameHash effect = GetBlueprintInt(event, AnimationEventAttribute::kEffect, 0);
    const NameHash impact = GetBlueprintInt(event, AnimationEventAttribute::kGroundImpact, 0);
    const NameHash shake = GetBlueprintInt(event, AnimationEventAttribute::kShake, 0);
    if (GetBlueprintBool(event, AnimationEventAttribute::kNeedsGround, false) &&
        (!FindActorClient(character.GetId()) || character.IsAirborne()))
    {
        return;
    }
    ModelPlace place = {character.GetPosition(), {}};
    const Vector3 way = place.mPosition - GetCurrentView().mPosition;
    if ((effect || impact) && Dot3(way, way) <= kReach * kReach)
    {
        if (const NameHash locator = GetBlueprintInt(event, AnimationEventAttribute::kLocator, 0))
        {
            model->FindModelLocator(locator, place, true);
        }
        if (effect)
        {
            SpawnEffect(place.mPosition, place.mOrientation, effect);
        }
        if (impact)
        {
            StrikeGround(character, place, impact);
        }
    }
    if (shake)
    {
        StartCameraShakeAt(shake, place.mPosition);
    }
}

void PlayStepEffects(const ActorClient &character, u32 beginningTags)
{
    constexpr struct
    {
        u32 mTag;
        NameHash mAttribute;
    } kSteps[] = {{ClipTag::FootEffectWalk, StepAttribute::kWalk},
                  {ClipTag::FootEffectRun, StepAttribute::kRun},
                  {ClipTag::FootEffectFirst, StepAttribute::kFirst},
                  {ClipTag::FootEffectSecond, StepAttribute::kSecond}};
    for (const auto &step : kSteps)
    {
        if (beginningTags & step.mTag)
        {
            PlayAnimationEventEffect(step.mAttribute, character);
        }
    }
}
}
