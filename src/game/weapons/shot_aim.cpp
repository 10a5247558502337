// Origins and directions of shots. Players shoot at what they see in the middle of the picture, AIs along their aim if
// the weapon points there.

#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/item_holder.h"
#include "game/characters/reference_points.h"
#include "game/moves/player/player_controller.h"
#include "game/objects/object_hooks.h"
#include "game/weapons/aim_assist.h"
#include "game/weapons/firearm.h"
#include "game/weapons/weapon_attributes.h"
#include "physics/collision/ray_cast.h"
#include "play/game_settings.h"
#include "render/core/view.h"
#include "render/models/model_instance.h"

#include <algorithm>

namespace Kovra
{
/// Returns true if this machine's picture is that of the weapon's owner.
static bool IsSeenThrough(const ActorClient *owner)
{
    return owner && owner->IsControlledByPlayer() && owner->GetCharacterCamera();
}

void Firearm::ComputeMuzzlePosition(Vector3 &outPosition, Matrix3 &outOrientation) const
{
    const ActorClient *owner = GetHolder().GetActorClient();
    if (!FindPlace(kMuzzleLocator, outPosition, outOrientation) && owner)
    {
        outPosition = GetCharacterUpperPoint(*owner);
        outOrientation = MatrixFromDirection(owner->GetAimDirection());
    }
    if (!IsSeenThrough(owner) || !owner->mFlags.mAimsThroughSight)
    {
        return;
    }
    const PlayerController *controller = owner->GetPlayerController();
    if (controller && controller->mViewMode == ViewMode::Scope)
    {
        // Starts at his eye: edges that he looks over or past aren't in the way. The picture may still be moving there.
        const RenderView &view = GetCurrentView();
        const Vector3 forward = view.mOrientation.GetForward();
        outPosition =
            view.mPosition + forward * std::max(Dot3(GetCharacterUpperPoint(*owner) - view.mPosition, forward), 0.0f);
        outOrientation = view.mOrientation;
        return;
    }
    // Starts on his line of sight, so that he hits what he sees. Against other players it only starts closer to it.
    const f32 rest = IsAdversarialGame() ? 0.75f : 0;
    const RenderView &view = GetCurrentView();
    Vector3 local = ToLocal(view.mOrientation, outPosition - view.mPosition);
    local.x *= rest;
    local.y *= rest;
    outPosition = view.mPosition + ToWorld(view.mOrientation, local);
    outOrientation = view.mOrientation;
}

Vector3 Firearm::FindAimedPoint() const
{
    const RenderView &view = GetCurrentView();
    const Vector3 forward = view.mOrientation.GetForward();
    RayQuery query;
    query.mStart = view.mPosition;
    query.mDirection = forward;
    query.mLength = GetShotRange();
    query.mIgnoredEntity = GetHolder().GetOwnerId();
    RayHit hit;
    CastRay(query, hit);
    return view.mPosition + forward * hit.mDistance;
}

/// If somebody stands so close that the muzzle is past him, or points far beside him, starts the shot on the line of
/// sight, beside the shooter.
static void StartBeforeWhoIsClose(const ActorClient &shooter, Vector3 &origin)
{
    constexpr f32 kArmsLength = 1.2f; // metres before the muzzle
    const RenderView &view = GetCurrentView();
    const Vector3 forward = view.mOrientation.GetForward();
    RayQuery query;
    query.mStart = view.mPosition + forward * Dot3(GetCharacterUpperPoint(shooter) - view.mPosition, forward);
    query.mDirection = forward;
    query.mLength = Dot3(origin - query.mStart, forward) + kArmsLength;
    query.mIgnoredEntity = shooter.GetId();
    RayHit hit;
    if (query.mLength > 0 && CastRay(query, hit) && FindActorClient(hit.mEntity))
    {
        origin = query.mStart;
    }
}

// Aim assist

const ActorClient *FindAimAssistTarget(const Vector3 &origin, const Vector3 &forward, f32 reach,
                                       const ActorClient &shooter)
{
    constexpr f32 kRadius = kAimAssistRadius;
    const ActorClient *best = nullptr;
    f32 nearest = reach;
    for (const ActorClient *character : GetActorClients())
    {
        const i32 team = character->GetActorTeam();
        const bool isFriend = team != kNoTeam && team == shooter.GetActorTeam();
        const Vector3 way = character->GetPosition() - origin;
        if (character == &shooter || isFriend || character->GetHealth() <= 0 || character->IsDowned() ||
            character->mFlags.mIsTaken || Length3(way) > kRadius + reach || Dot3(forward, way) <= 0)
        {
            continue;
        }
        const Vector3 middle = GetCharacterMiddlePoint(*character) - origin;
        const f32 distance = Dot3(forward, middle);
        if (distance < nearest && Length3(middle - forward * distance) < kRadius)
        {
            nearest = distance;
            best = character;
        }
    }
    return best;
}

/// Returns true if he aims at the head, which needs no help.
static bool IsHeadInSight(const ActorClient &character, const Vector3 &origin, const Vector3 &forward)
{
    constexpr u32 kHead = 10;
    constexpr f32 kClose = 0.1f; // metres
    ModelInstance *model = character.GetModel();
    Bounds box;
    ModelPlace bone;
    if (!model || !model->GetBoneBounds(kHead, box) || !model->GetBoneModelSpaceTransform(kHead, bone, true))
    {
        return false;
    }
    const Vector3 middle =
        bone.mPosition +
        ToWorld(bone.mOrientation,
                Vector3{box.x.mMin + box.x.mMax, box.y.mMin + box.y.mMax, box.z.mMin + box.z.mMax} * 0.5f);
    const Vector3 way = middle - origin;
    return Length3(way - forward * Dot3(way, forward)) < kClose;
}

/// Corrects the aim of a player who shoots at somebody near by.
static void AssistAim(const Firearm &weapon, const ActorClient &shooter, const Vector3 &muzzle, Vector3 &direction)
{
    const PlayerController *controller = shooter.GetPlayerController();
    if (!gGameSettings.mOptions.mAimAssist || (controller && controller->mViewMode == ViewMode::Scope))
    {
        return;
    }
    const RenderView &view = GetCurrentView();
    const Vector3 forward = view.mOrientation.GetForward();
    const f32 reach = Length3(shooter.GetPosition() - view.mPosition) + weapon.mAimReach;
    const ActorClient *target = FindAimAssistTarget(view.mPosition, forward, reach, shooter);
    if (!target || IsHeadInSight(*target, view.mPosition, forward))
    {
        return;
    }
    const Vector3 way = Normalised(GetCharacterMiddlePoint(*target) - muzzle);
    direction = Dot3(way, forward) > weapon.mAimCosine ? way : direction;
}

void Firearm::ComputeShotOrigin(Vector3 &outOrigin, Vector3 &outDirection) const
{
    const ActorClient *owner = GetHolder().GetActorClient();
    Matrix3 orientation;
    ComputeMuzzlePosition(outOrigin, orientation);
    const Vector3 muzzle = orientation.GetForward();
    outDirection = muzzle;
    if (IsSeenThrough(owner))
    {
        constexpr f32 kBesideMuzzle = 0.7f; // cosine: else the aimed point lies beside the weapon or behind it
        const Vector3 forward = GetCurrentView().mOrientation.GetForward();
        StartBeforeWhoIsClose(*owner, outOrigin);
        const Vector3 way = Normalised(FindAimedPoint() - outOrigin);
        outDirection = Dot3(way, forward) > kBesideMuzzle ? way : forward;
        AssistAim(*this, *owner, outOrigin, outDirection);
    }
    else if (owner)
    {
        // A weapon without a model points where its owner looks.
        constexpr f32 kNearMuzzle = 0.996194f; // cosine of 5 degrees
        constexpr f32 kWithin = 0.984807f;     // of 10 degrees, to the sides
        Vector3 aim = Normalised(owner->GetAimDirection());
        const bool isAimed = owner->mFlags.mAimsThroughSight && gObjectHooks.mAimShot &&
                             gObjectHooks.mAimShot(owner->GetId(), outOrigin, aim);
        const auto getLevel = [](const Vector3 &direction) { return Normalised({direction.x, 0, direction.z}); };
        const bool isNear = isAimed ? Dot3(getLevel(aim), getLevel(muzzle)) > kWithin : Dot3(aim, muzzle) > kNearMuzzle;
        outDirection = isNear ? aim : muzzle;
    }
}
}
