#include "ai/characters/character_host.h"

#include "animation/character/animation_controller.h"
#include "animation/root_motion.h"
#include "audio/dialogue/dialogue.h"
#include "core/maths/scalar.h"
#include "entity/core/entity_lists.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/reference_points.h"
#include "physics/collision/sweep.h"
#include "physics/physics_component.h"
#include "render/models/model_instance.h"

#include <algorithm>

namespace Kovra
{
static constexpr f32 kSamePlace = 1e-6f; // squared metres

EntityId ObjectAiHost::GetEntityId() const
{
    return mEntity.GetId();
}

bool ObjectAiHost::IsEntityValid()
{
    return FindEntity(mEntity.GetId()) == &mEntity && ResolveClient();
}

bool ObjectAiHost::ResolveClient()
{
    return FindClientObject(mEntity.GetId()) != nullptr;
}

BlueprintRef ObjectAiHost::GetBlueprintRef() const
{
    return {mEntity.mBlueprintCategory, mEntity.mBlueprintName};
}

// Position

Vector3 ObjectAiHost::GetPosition(NameHash bone)
{
    Vector3 position = mEntity.GetPosition();
    if (bone != 0)
    {
        GetEntityLocatorTransform(mEntity.GetId(), bone, &position, nullptr);
    }
    return position;
}

/// Ignores what is at its feet: the ground that it stands on, slopes and steps.
bool ObjectAiHost::IsWayClear(const Vector3 &way) const
{
    constexpr f32 kFeet = 0.4f; // metres
    const PhysicsComponent *body = mEntity.GetPhysicsComponent();
    const EntityCollisionShape *shape = body ? body->GetPhysicsComponentShape() : nullptr;
    if (!shape)
    {
        return true;
    }
    Bounds bounds = shape->GetBounds();
    bounds.y.mMax -= std::min(kFeet, (bounds.y.mMax - bounds.y.mMin) / 2);
    const AxisRows axes = TransposeMatrix3ToRows(mEntity.GetOrientation());
    const SweepQuery query{.mStart = mEntity.GetPosition(),
                           .mDelta = way,
                           .mShape = MakeOrientedBox(bounds, axes),
                           .mFlags = SweepStops | SweepWorld | SweepFixedBodies | SweepOwnerMovedBodies,
                           .mIgnoredBodies = {body->GetBodyId(), kNoBody}};
    const Vector3 rest = SweepPhysicsWorld(query).mTravel - way;
    return Dot3(rest, rest) < kSamePlace;
}

bool ObjectAiHost::MoveTo(const Vector3 &target, bool isForced)
{
    const Vector3 way = target - mEntity.GetPosition();
    if (!isForced && Dot3(way, way) >= kSamePlace && !IsWayClear(way))
    {
        return false;
    }
    mEntity.SetPosition(target);
    return true;
}

Vector3 ObjectAiHost::GetVelocity()
{
    return mEntity.GetVelocity();
}

void ObjectAiHost::SetVelocity(const Vector3 &velocity)
{
    mEntity.SetVelocity(velocity);
}

Matrix3 ObjectAiHost::GetOrientation()
{
    return mEntity.GetOrientation();
}

void ObjectAiHost::SetOrientation(const Matrix3 &orientation)
{
    mEntity.SetOrientation(orientation);
}

void ObjectAiHost::SetTransform(const Vector3 &position, const Matrix3 &orientation, bool notify)
{
    mEntity.SetTransform(position, orientation, notify);
}

// Animation

ModelInstance *ObjectAiHost::FindModel() const
{
    const ModelClientObject *client = FindModelClientObject(mEntity.GetId());
    return client ? client->GetModel() : nullptr;
}

bool ObjectAiHost::GetAnimDisplacement(Vector3 &outVelocity)
{
    ModelInstance *model = FindModel();
    return model && GetRootVelocity(model->GetAnimationTree(), outVelocity);
}

bool ObjectAiHost::GetAnimTurn(Vector3 &outAxis, f32 &outAngle)
{
    ModelInstance *model = FindModel();
    return model && GetRootAngularVelocity(model->GetAnimationTree(), outAxis, outAngle);
}

// Body

HostState ObjectAiHost::GetState() const
{
    const PhysicsComponent *body = mEntity.GetPhysicsComponent();
    return body ? HostState(body->GetKind()) : kNoHostBody;
}

void ObjectAiHost::SetState(HostState state)
{
    PhysicsComponent *body = mEntity.GetPhysicsComponent();
    if (body && state < kNoHostBody)
    {
        body->SetPhysicsComponentMode(BodyKind(state));
    }
}

void ObjectAiHost::SetBodyEnabled(bool isEnabled)
{
    if (PhysicsComponent *body = mEntity.GetPhysicsComponent())
    {
        body->SetPhysicsBodyFlag(BodyPassesOthers, !isEnabled);
        body->SetPhysicsBodyFlag(BodyPassesOwnerMoved, !isEnabled);
    }
}

bool ObjectAiHost::GetBounds(HostBounds &outBounds) const
{
    const PhysicsComponent *body = mEntity.GetPhysicsComponent();
    const EntityCollisionShape *shape = body ? body->GetPhysicsComponentShape() : nullptr;
    if (shape)
    {
        const Bounds &bounds = shape->GetBounds();
        outBounds = {{bounds.x.mMin, bounds.y.mMin, bounds.z.mMin}, {bounds.x.mMax, bounds.y.mMax, bounds.z.mMax}};
    }
    return shape != nullptr;
}

HostBodyIds ObjectAiHost::GetBodyIds() const
{
    const PhysicsComponent *body = mEntity.GetPhysicsComponent();
    return body ? HostBodyIds{0, body->GetBodyId()} : HostBodyIds{};
}

// Sounds, played by the client objects

template <class Payload>
static void TellClients(const PhysicalObject &entity, MessageId id, const Payload &payload)
{
    if (EntityMessage *message = CreateEntityMessage(id, payload))
    {
        SendEntityMessage(entity, message, ToClientObjects);
    }
}

void ObjectAiHost::PlayDialogue(NameHash event)
{
    if (event != 0)
    {
        TellClients(mEntity, MessageId::PlayDialogueEvent, DialogueEventPayload{event});
    }
}

void ObjectAiHost::PlaySound(NameHash event)
{
    if (event != 0)
    {
        TellClients(mEntity, MessageId::PlaySoundEvent, WordPayload{event});
    }
}

bool ObjectAiHost::IsDialoguePlaying(NameHash event)
{
    const ModelClientObject *client = FindModelClientObject(mEntity.GetId());
    return client && (client->IsSpeaking(event) || IsSpeakerTalking(client->GetId()));
}

bool ObjectAiHost::IsSoundPlaying(NameHash event)
{
    const ModelClientObject *client = FindModelClientObject(mEntity.GetId());
    return client && client->IsSounding(event);
}

// Characters

CharacterAiHost::CharacterAiHost(Actor &actor) : ObjectAiHost(actor), mActor(actor) {}

ActorClient *CharacterAiHost::FindClient() const
{
    return FindActorClient(mActor.GetId());
}

TagQuery CharacterAiHost::GetTags() const
{
    const ActorClient *client = FindClient();
    const CharacterAnimationController *controller = client ? client->GetAnimationController() : nullptr;
    return controller ? controller->mState.mTags : TagQuery();
}

HostState CharacterAiHost::GetState() const
{
    const HostState state = ObjectAiHost::GetState();
    return state == kHeldHost && !mIsHolding ? HostState(BodyKind::FrameMoved) : state;
}

void CharacterAiHost::SetState(HostState state)
{
    const bool isLetGo = state != kHeldHost && ObjectAiHost::GetState() == kHeldHost;
    if (isLetGo && (!mIsHolding || mActor.GetHealth() <= 0))
    {
        return; // a move holds the body, or the character is dead
    }
    mIsHolding = state == kHeldHost;
    ObjectAiHost::SetState(state);
}

void CharacterAiHost::KeepHold()
{
    const ActorClient *client = mIsHolding ? FindClient() : nullptr;
    if (client && !client->IsInMove() && mActor.GetHealth() > 0)
    {
        ObjectAiHost::SetState(kHeldHost);
    }
}

Vector3 CharacterAiHost::GetAimDirection()
{
    return mActor.mLookDirection;
}

void CharacterAiHost::SetLookDirection(const Vector3 &direction)
{
    mActor.mLookDirection = ClampUnitVector(direction);
    if (ActorClient *client = FindClient())
    {
        client->SetLookDirection(direction);
    }
}

void CharacterAiHost::LookAt(const Vector3 &point)
{
    SetLookDirection(Normalised(point - GetPosition()));
}

void CharacterAiHost::SetHeading(const Vector3 &direction, SpeedClass speedClass)
{
    mActor.mMoveDirection = direction;
    mActor.mSpeedClass = speedClass;
    if (ActorClient *client = FindClient())
    {
        client->SetMoveDirection(direction);
        client->SetSpeedClass(speedClass);
        client->mMoveInput = speedClass == SpeedClass::Idle ? Vector3() : direction;
    }
}
}
