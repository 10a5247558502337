#include "animation/clip_tags.h"
#include "core/maths/scalar.h"
#include "game/characters/actor_client.h"
#include "game/characters/body_shapes.h"
#include "game/moves/interaction_attributes.h"
#include "game/moves/locomotion/locomotion_tuning.h"
#include "game/moves/moves/moves_list.h"
#include "game/moves/player/player_step.h"
#include "game/objects/vehicles/vehicle_client.h"
#include "game/weapons/item.h"
#include "physics/collision/ray_cast.h"
#include "physics/collision/sweep.h"
#include "physics/physics_component.h"
#include "resources/blueprints/blueprints.h"

#include <cmath>

namespace Kovra
{
/// Returns the ground at this place, or the bed of a vehicle above it.
Vector3 TraversalMove::FindFooting(const Vector3 &place)
{
    constexpr f32 kLift = 0.1f, kRadius = 0.001f;
    const Vector3 ground = FindGroundBelow(place), start = place + kWorldUp * kLift;
    const PhysicsComponent *own = GetCharacter().GetPhysicsComponent();
    const SweepResult hit =
        SweepPhysicsWorld({.mStart = start,
                           .mDelta = ground + kWorldUp * kRadius - start,
                           .mShape = MakeUniformOrientedBox(kRadius),
                           .mShapeKind = BodyShapeKind::Sphere,
                           .mFlags = SweepStops | SweepFrameMovedBodies | SweepOwnerMovedBodies | SweepFixedBodies,
                           .mIgnoredBodies = {own ? own->GetBodyId() : kNoBody, kNoBody}});
    const EntityId below = hit.mBody != kNoBody ? FindBodyOwner(hit.mBody) : kNoEntity;
    const PhysicalObjectClient *object = FindPhysicalObjectClient(below);
    mVehicle = object && object->IsDrivenObject() ? below : kNoEntity;
    return mVehicle != kNoEntity ? hit.mEnd : ground;
}

bool TraversalMove::SetUpTraversalTargets(const LocomotionMoveRequest &request)
{
    const Blueprint *interaction = FindBlueprint(kLocomotionTuningCategory, request.mSecondAnimation);
    if (!interaction)
    {
        return false;
    }
    const auto read = [interaction](NameHash name, f32 otherwise)
    { return GetBlueprintFloat(interaction, name, otherwise); };
    const Vector3 &out = request.mDirection;
    const Vector3 side = {out.z, out.y, -out.x};
    const f32 beyond = read(InteractionAttribute::kForward, 0) - read(InteractionAttribute::kStandOff, 0);
    const Vector3 goal = request.mPosition + side * read(InteractionAttribute::kSide, 0) - out * beyond +
                         kWorldUp * read(InteractionAttribute::kUp, 0);
    const f32 duration = mAnimation.GetDuration() * read(InteractionAttribute::kAlignedAfter, 1);
    const Vector3 footing = FindFooting(goal);
    mStepDown = footing.y - goal.y;
    mPosition.Aim(footing, mAnimation.GetDuration(), PathKind::EndsAtTarget);
    mOrientation.Aim(QuaternionFromMatrix3(MatrixFromDirection(-out)), duration, PathKind::Straight);
    AttachMovePositionTarget();
    AttachMoveOrientationTarget();
    return true;
}

bool TraversalMove::Begin(const MoveRequestView &view)
{
    const auto request = ReadMoveRequest<LocomotionMoveRequest>(view);
    ActorClient &character = GetCharacter();
    mVehicle = kNoEntity;
    mStepDown = 0;
    if (!view || !FindMoveAnimation(request.mAnimation) ||
        (request.mSecondAnimation != 0 && !SetUpTraversalTargets(request)))
    {
        return false;
    }
    if (request.mClimbs)
    {
        character.HolsterWeapon();
    }
    else if (IsReloadingWeapon(character))
    {
        character.GetCurrentWeapon()->RequestItemUse(true, 0); // he needs the hand
    }
    SetMoveAnimationBlend(0.2f, 0.2f, true);
    mStance = character.HasStance() ? Stance::LeavingFirst : Stance::None;
    mHasWeaponBack = false;
    // A character who looks back keeps looking there.
    const bool looksBack = Dot3(character.GetFacing(), character.GetLookDirection()) < 0;
    mStateValue = looksBack ? 2 : 1;
    mStateVector = looksBack ? -request.mDirection : mStateVector;
    return GameMove::Begin(view);
}

Move *TraversalMove::Update()
{
    constexpr f32 kHalfway = 0.5f;
    ActorClient &character = GetCharacter();
    if (mStance == Stance::LeavingFirst && mAnimation.GetProgress() >= kHalfway)
    {
        mStance = Stance::LeavingSecond;
    }
    if (!mHasWeaponBack && mAnimation.GetTags() & ClipTag::WeaponToHand && character.IsCurrentWeaponPutAway())
    {
        character.DrawWeapon(false);
        mHasWeaponBack = true;
    }
    return GameMove::Update();
}

void TraversalMove::EndTraversal()
{
    ActorClient &character = GetCharacter();
    mStance = Stance::None;
    if (character.IsAlive() && !mHasWeaponBack && character.IsCurrentWeaponPutAway())
    {
        character.DrawWeapon(false);
    }
}

void TraversalMove::End()
{
    GameMove::End();
    EndTraversal();
}

void TraversalMove::Finish()
{
    GameMove::Finish();
    EndTraversal();
}

VaultMove::VaultMove(GameMoveManager &manager, NameHash id, MoveKind kind) : TraversalMove(manager, id, kind)
{
    mCanExitEarly = true;
}

bool VaultMove::Begin(const MoveRequestView &view)
{
    constexpr f32 kClipWall = 1; // metres: the height that the clip is made for
    const auto request = ReadMoveRequest<LocomotionMoveRequest>(view);
    const f32 top = gLocomotionTuning.mVaultHeight + GetCharacter().GetPosition().y - request.mPosition.y;
    mLift = ClampValue(top - kClipWall, 0, 0.5f);
    return TraversalMove::Begin(view);
}

/// Lifts him over walls that are higher than the clip's.
bool VaultMove::GetPositionDelta(f32 time, Vector3 &outPosition)
{
    const bool isOnTheWay = TraversalMove::GetPositionDelta(time, outPosition);
    constexpr f32 kFrom = 0.12f, kTo = 0.72f; // of the clip
    const f32 progress = mAnimation.GetProgress();
    const f32 part = ClampToUnit((progress - kFrom) / (kTo - kFrom));
    outPosition += kWorldUp * (mLift * std::sin(part * kPi));
    return isOnTheWay;
}

Move *VaultMove::Update()
{
    // A character who falls needn't wait for the end.
    mExitsWithoutInput |= GetCharacter().IsAirborne();
    return TraversalMove::Update();
}

bool ClimbUpMove::Begin(const MoveRequestView &view)
{
    if (!TraversalMove::Begin(view))
    {
        return false;
    }
    // The clip is made for one height, but the ground up there decides. Behind a vehicle's boards he steps down.
    constexpr f32 kLeastStep = 0.1f;
    MotionPlace end;
    mAnimation.GetRoot(1, end);
    mStepDown = mStepDown > kLeastStep ? mStepDown : 0;
    const f32 height = GetCharacter().GetPosition().y - mPosition.mTarget.y + mStepDown;
    mMissing = mPosition.mIsUsed ? height + end.mPosition.y : 0;
    return true;
}

/// Adds the height that the clip lacks while his hands are on the edge, not evenly along the way.
bool ClimbUpMove::GetPositionDelta(f32 time, Vector3 &outPosition)
{
    const bool isOnTheWay = TraversalMove::GetPositionDelta(time, outPosition);
    constexpr f32 kFrom = 0.15f, kTo = 0.6f; // of the clip
    const f32 progress = mAnimation.GetProgress();
    const f32 done = ClampToUnit((progress - kFrom) / (kTo - kFrom));
    constexpr f32 kOver = 0.75f; // part of the clip after which both feet are over
    const f32 down = ClampToUnit((progress - kOver) / (1 - kOver));
    outPosition += kWorldUp * (isOnTheWay ? mMissing * (done - progress) - mStepDown * (down - progress) : 0);
    return isOnTheWay;
}
}
