#include "core/maths/scalar.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/moves/framework/body_links.h"
#include "game/moves/interaction_attributes.h"
#include "game/moves/locomotion/locomotion_tuning.h"
#include "game/moves/move_clips.h"
#include "game/moves/moves/company_moves.h"
#include "physics/collision/ray_cast.h"
#include "physics/nearby_bodies.h"
#include "physics/physics_component.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
static constexpr f32 kHalfway = 0.5f;

static const Blueprint *FindInteraction(NameHash name)
{
    return FindBlueprint(kLocomotionTuningCategory, name);
}

/// Returns where the bearer stands to pick up the body: on the ground, or on the vehicle that carries them both.
static MotionPlace FindGrabPlace(const ActorClient &bearer, const Blueprint *interaction,
                                 const LocomotionMoveRequest &request)
{
    const auto read = [interaction](NameHash name) { return GetBlueprintFloat(interaction, name, 0); };
    const Matrix3 body = MatrixFromDirection(request.mDirection);
    const Vector3 offset = {read(InteractionAttribute::kOffsetX),
                            read(InteractionAttribute::kOffsetY),
                            read(InteractionAttribute::kOffsetZ)};
    const Vector3 place = request.mPosition + ToWorld(body, offset);
    const bool isCarried = FindBodyCarrier(bearer.GetPhysicsComponent()) != kNoEntity;
    return {isCarried ? Vector3{place.x, bearer.GetPosition().y, place.z} : FindGroundBelow(place),
            QuaternionFromMatrix3(body * MatrixFromEulerAngles({0, read(InteractionAttribute::kYaw) * kDegree, 0}))};
}

bool GrabBodyMove::Begin(const MoveRequestView &view)
{
    constexpr f32 kAligned = 0.3f; // part of the clip
    const auto request = ReadMoveRequest<LocomotionMoveRequest>(view);
    const Blueprint *interaction = view ? FindInteraction(request.mSecondAnimation) : nullptr;
    ActorClient &bearer = GetCharacter();
    if (!interaction || bearer.mCarriesBody || bearer.mTurret != kNoEntity)
    {
        return false;
    }
    const MotionPlace place = FindGrabPlace(bearer, interaction, request);
    LocomotionMoveRequest partner;
    partner.mMove = MoveId::kGrabbed;
    partner.mPosition = place.mPosition;
    partner.mDirection = MatrixFromQuaternion(place.mOrientation).GetForward();
    partner.mSecondAnimation = request.mSecondAnimation;
    partner.mPartner = bearer.GetId();
    if (!StartPartnerMove(bearer, request.mPartner, partner))
    {
        return false;
    }
    SetBodyPartner(bearer, request.mPartner);
    bearer.SetCharacterPosture(Posture::Stand, true);
    bearer.HolsterWeapon();
    SetMoveAnimation(GetBlueprintInt(interaction, InteractionAttribute::kGrabClip, 0));
    SetMoveAnimationBlend(0.2f, 0, true);
    const f32 duration = kAligned * mAnimation.GetDuration();
    mPosition.Aim(place.mPosition, duration, PathKind::Straight);
    mOrientation.Aim(place.mOrientation, duration, PathKind::Straight);
    AttachMovePositionTarget();
    AttachMoveOrientationTarget();
    if (auto *next = static_cast<PickupBodyMove *>(mManager.FindMoveById(MoveId::kPickupBody)))
    {
        next->mInteraction = request.mSecondAnimation;
    }
    return GameMove::Begin(view);
}

Move *GrabBodyMove::Update()
{
    ActorClient &bearer = GetCharacter();
    if (!bearer.mCarriesBody && mAnimation.GetProgress() > kHalfway)
    {
        SetCarryingBody(bearer, true);
    }
    return GameMove::Update();
}

PickupBodyMove::PickupBodyMove(GameMoveManager &manager, NameHash id, MoveKind kind) : GameMove(manager, id, kind)
{
    mHasSilentStart = true; // the grab has told the others
    mCanExitEarly = true;
}

/// Begins only after a grab.
bool PickupBodyMove::Begin(const MoveRequestView &view)
{
    const Blueprint *interaction = FindInteraction(mInteraction);
    mInteraction = 0;
    if (!interaction || GetCharacter().mPartner == kNoEntity)
    {
        return false;
    }
    SetCarryingBody(GetCharacter(), true);
    SetMoveAnimation(GetBlueprintInt(interaction, InteractionAttribute::kPickupClip, 0));
    SetMoveAnimationBlend(0.1f, 0.2f, true);
    mPosition.Aim(mManager.mMotion.mPlace.mPosition, 0, PathKind::Straight);
    mOrientation.Aim(mManager.mMotion.mPlace.mOrientation, 0, PathKind::Straight);
    AttachMovePositionTarget();
    AttachMoveOrientationTarget();
    return GameMove::Begin(view);
}

void PickupBodyMove::Tick(f32 time)
{
    GameMove::Tick(time);
    const ActorClient *body = mHasExited ? FindActorClient(GetCharacter().mPartner) : nullptr;
    const MoveManager *moves = body ? body->GetMoveManager() : nullptr;
    Move *move = moves ? moves->GetCurrentMove() : nullptr;
    if (move && move->GetId() == MoveId::kPickedup)
    {
        static_cast<PickedUpMove *>(move)->EndEarly();
    }
}

bool DropBodyMove::Begin(const MoveRequestView &view)
{
    const auto request = ReadMoveRequest<LocomotionMoveRequest>(view);
    ActorClient &bearer = GetCharacter();
    mHasBody = false;
    if (!view || !bearer.mCarriesBody || !FindMoveAnimation(request.mAnimation))
    {
        return false;
    }
    SetMoveAnimationBlend(0.1f, 0.2f, true);
    LocomotionMoveRequest partner;
    partner.mMove = MoveId::kDropped;
    partner.mAnimation = request.mAnimation == MoveClip::kDropBody ? MoveClip::kDropped : MoveClip::kDroppedToo;
    partner.mPartner = bearer.GetId();
    mHasBody = StartPartnerMove(bearer, bearer.mPartner, partner);
    // He stands still until the body lies.
    mPosition.Aim(bearer.GetPosition(), 0, PathKind::Straight);
    AttachMovePositionTarget();
    return GameMove::Begin(view);
}

Move *DropBodyMove::Update()
{
    if (mHasBody && mAnimation.GetProgress() > kHalfway)
    {
        SetCarryingBody(GetCharacter(), false);
    }
    return GameMove::Update();
}

void DropBodyMove::LetGo()
{
    if (mHasBody)
    {
        mHasBody = false;
        ReleaseCarriedBody(GetCharacter());
    }
}

void DropBodyMove::End()
{
    GameMove::End();
    LetGo();
}

void DropBodyMove::Finish()
{
    GameMove::Finish();
    LetGo();
}

BodyMove::BodyMove(GameMoveManager &manager, NameHash id, MoveKind kind) : GameMove(manager, id, kind)
{
    mIsForTheDead = true;
    mHasSilentStart = mHasSilentFinish = true;
}

bool BodyMove::FindBodyAnimation(NameHash attribute)
{
    const ActorClient *bearer = FindActorClient(GetCharacter().mCarrier);
    return FindMoveAnimation(attribute) || (bearer && FindMoveAnimation(attribute, *bearer));
}

void BodyMove::FollowBearer()
{
    ActorClient &body = GetCharacter();
    if (body.FindBearer())
    {
        body.SetTransform(body.GetPosition(), body.GetOrientation());
        TakeOwnerPlace();
    }
}

/// Takes the body from its bearer, if it has another one.
bool GrabbedMove::Begin(const MoveRequestView &view)
{
    const auto request = ReadMoveRequest<LocomotionMoveRequest>(view);
    const Blueprint *interaction = view ? FindInteraction(request.mSecondAnimation) : nullptr;
    const ActorClient *bearer = FindActorClient(request.mPartner);
    ActorClient &body = GetCharacter();
    if (!interaction || !bearer || bearer == &body)
    {
        return false;
    }
    if (ActorClient *before = FindActorClient(body.mCarrier); before && before != bearer)
    {
        ReleaseCarriedBody(*before);
    }
    SetCarrier(body, request.mPartner);
    SetBodyState(body, BodyState::Grabbed);
    // The body starts in the pose in which it lies, and the clip takes over gradually.
    body.LeaveRagdoll(request.mPosition, MatrixFromDirection(request.mDirection));
    SetMoveAnimation(GetBlueprintInt(interaction, InteractionAttribute::kGrabbedClip, 0));
    SetMoveAnimationBlend(0, 0, true);
    if (auto *next = static_cast<PickedUpMove *>(mManager.FindMoveById(MoveId::kPickedup)))
    {
        next->mInteraction = request.mSecondAnimation;
    }
    return GameMove::Begin(view);
}

PickedUpMove::PickedUpMove(GameMoveManager &manager, NameHash id, MoveKind kind) : BodyMove(manager, id, kind)
{
    mCanExitEarly = true;
}

bool PickedUpMove::Begin(const MoveRequestView &view)
{
    const Blueprint *interaction = FindInteraction(mInteraction);
    mInteraction = 0;
    if (!interaction || GetCharacter().mCarrier == kNoEntity)
    {
        return false;
    }
    SetMoveAnimation(GetBlueprintInt(interaction, InteractionAttribute::kPickedUpClip, 0));
    SetMoveAnimationBlend(0.1f, 0, true);
    SetBodyState(GetCharacter(), BodyState::PickingUp);
    return GameMove::Begin(view);
}

Move *PickedUpMove::Update()
{
    FollowBearer();
    return GameMove::Update();
}

bool CarriedMove::Begin(const MoveRequestView &view)
{
    if (GetCharacter().mCarrier == kNoEntity || !FindBodyAnimation(MoveClip::kCarried))
    {
        return false;
    }
    SetMoveAnimationBlend(view ? 0 : 0.1f, 0, true);
    SetBodyState(GetCharacter(), BodyState::Carried);
    mIsHolding = true;
    return GameMove::Begin(view);
}

Move *CarriedMove::Update()
{
    FollowBearer();
    return GameMove::Update();
}

bool DroppedMove::Begin(const MoveRequestView &view)
{
    const auto request = ReadMoveRequest<LocomotionMoveRequest>(view);
    if (!view || GetCharacter().mCarrier == kNoEntity || GetCharacter().mCarrier != request.mPartner ||
        !FindBodyAnimation(request.mAnimation))
    {
        return false;
    }
    SetMoveAnimationBlend(0.1f, 0.2f, true);
    SetBodyState(GetCharacter(), BodyState::Dropping);
    return GameMove::Begin(view);
}

Move *DroppedMove::Update()
{
    FollowBearer();
    return GameMove::Update();
}
}
