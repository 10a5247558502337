#include "game/objects/vehicles/vehicle.h"

#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/messages/event_links.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/damage_event.h"
#include "game/characters/kill_report.h"
#include "game/characters/reference_points.h"
#include "game/moves/framework/move_requests.h"
#include "game/moves/moves/vehicle_moves.h"
#include "game/objects/blasts.h"
#include "game/objects/model_client_object.h"
#include "game/objects/object_hooks.h"
#include "game/objects/vehicles/dismount.h"
#include "game/objects/vehicles/vehicle_attributes.h"
#include "physics/physics_component.h"
#include "render/models/model_resource.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace Kovra
{
namespace
{
constexpr u32 kVersion = 8;

constinit ClassInstanceTable<Vehicle> sVehicles{8};
}

VehicleHooks gVehicleHooks;

const ClassInstanceTable<Vehicle> &GetVehicles()
{
    return sVehicles;
}

Vehicle *FindVehicle(EntityId id)
{
    return sVehicles.FindClassInstance(id);
}

Vehicle::Vehicle(u16 classId, EntityId id) : GamePhysicalObject(classId, id)
{
    std::fill_n(mOccupants, kSeats, kNoEntity);
    mBlueprintCategory = kVehicleCategory;
    mHealth = mMaximumHealth = 1000;
    sVehicles.AddClassInstance(*this);
    if (PhysicsComponent *body = CreatePhysicsComponent(BodyKind::FrameMoved))
    {
        SetPhysicsComponent(body);
        body->SetPhysicsBodyContactMode(BodyTurns::All);
        body->SetPhysicsBodyFlag(BodyTurnsWithGround, true);
        body->SetPhysicsBodyFlag(BodyKeepsPartners, true); // tells whom it runs over
        body->SetPhysicsBodyPoseTracking(true);            // people who stand on it move along
    }
}

Vehicle::~Vehicle()
{
    sVehicles.RemoveClassInstance(*this);
}

ObjectAi *Vehicle::CreateAiControllerObject()
{
    return gObjectHooks.mCreateVehicleAi ? gObjectHooks.mCreateVehicleAi(*this) : nullptr;
}

f32 Vehicle::GetTopSpeed() const
{
    return GetBlueprintFloat(FindObjectBlueprint(*this), VehicleAttribute::kTopSpeed, 15);
}

bool Vehicle::IsCarefulWith(const Actor &actor) const
{
    return actor.GetHealth() > 0 && actor.GetTeam() == GetTeam() &&
           GetBlueprintBool(FindObjectBlueprint(*this), VehicleAttribute::kIsCareful, false);
}

/// Finds the shape in its own data or in its model's. Without either it is about as large as a lorry.
const EntityCollisionShape *FindVehicleShape(const Blueprint *vehicle)
{
    static const EntityCollisionShape sUsualShape({{-1.05f, 1.05f}, {-2.3f, 0}, {-2.6f, 2.6f}});
    for (const NameHash attribute : {VehicleAttribute::kBody, VehicleAttribute::kModel})
    {
        const ModelResource *model = FindModelResource(GetBlueprintInt(vehicle, attribute, 0));
        if (model && model->mShape)
        {
            return model->mShape;
        }
    }
    return &sUsualShape;
}

const EntityCollisionShape *Vehicle::FindCollisionShape() const
{
    return FindVehicleShape(FindObjectBlueprint(*this));
}

/// Uses the shape's mesh if there is one, so that people can stand on the bed, else the box around it.
void UseMesh(PhysicsComponent *body)
{
    const EntityCollisionShape *shape = body ? body->GetPhysicsComponentShape() : nullptr;
    if (shape)
    {
        body->SetPhysicsBodyShapeKind(shape->GetMesh() ? BodyShapeKind::Mesh : BodyShapeKind::Box);
    }
}

void Vehicle::ApplyBlueprint(const Blueprint &blueprint)
{
    if (!mIsDestroyed)
    {
        CreateAiController();
    }
    GamePhysicalObject::ApplyBlueprint(blueprint);
    SetDamageable(GetBlueprintBool(&blueprint, VehicleAttribute::kIsDamageable, false));
    const f32 health = GetBlueprintFloat(&blueprint, VehicleAttribute::kMaximumHealth, 1000);
    mHealth = mHealth * (health / mMaximumHealth); // one that is damaged stays so
    mMaximumHealth = health;
    SetModelPartWord(GetBlueprintInt(&blueprint, VehicleAttribute::kModel, 0), 0);
    UseMesh(GetPhysicsComponent());
    if (PhysicsComponent *body = GetPhysicsComponent())
    {
        body->SetPhysicsBodyInverseMass(1 / GetBlueprintFloat(&blueprint, VehicleAttribute::kMass, 4500));
    }
}

// Riders

bool Vehicle::IsOccupant(EntityId character) const
{
    return character != kNoEntity && std::find(mOccupants, mOccupants + kSeats, character) != mOccupants + kSeats;
}

u32 Vehicle::CountOccupants() const
{
    return kSeats - static_cast<u32>(std::count(mOccupants, mOccupants + kSeats, kNoEntity));
}

NameHash Vehicle::GetSeatMove() const
{
    return MoveId::kVehiclePassengerIdle;
}

/// Attaches the character to the vehicle. He sits down as soon as he gets the request.
void Vehicle::SeatOccupant(EntityId character, u32 seat)
{
    Actor *rider = FindActor(character);
    const Blueprint *blueprint = FindVehicleSubRecord(*this, seat);
    const AttachPayload place{GetId(), GetBlueprintInt(blueprint, SeatAttribute::kLocator, 0)};
    if (!rider || !blueprint)
    {
        return;
    }
    SendEntityMessage(*rider, CreateEntityMessage(MessageId::LinkToEntity, place, GetClassId()));
    rider->SetTransform(GetPosition(), GetOrientation(), true);
    ActorClient *client = FindActorClient(character);
    if (client && rider->GetHealth() <= 0)
    {
        client->StopRagdoll();
        DieInVehicle(*client, nullptr, true);
        return;
    }
    PassengerMoveRequest request;
    request.mMove = GetSeatMove();
    request.mClip = GetBlueprintInt(blueprint, SeatAttribute::kClip, 0);
    request.mVehicle = GetId();
    request.mIsOnBed = IsBedSeat(seat);
    RequestMove(character, request);
}

bool Vehicle::BoardSeat(EntityId character, u32 seat)
{
    Actor *rider = FindActor(character);
    const Blueprint *blueprint = FindVehicleSubRecord(*this, seat);
    const NameHash locator = GetBlueprintInt(blueprint, SeatAttribute::kLocator, 0);
    if (!rider || mOccupants[seat] != kNoEntity || !GetEntityLocatorTransform(GetId(), locator, nullptr, nullptr))
    {
        return false;
    }
    mOccupants[seat] = character;
    rider->mVehicle = GetId();
    rider->mRiding |= GetRidingBit(seat);
    if (ActorClient *client = FindActorClient(character)) // at once, else he would turn to where he looks
    {
        client->mVehicle = rider->mVehicle;
        client->mRiding = rider->mRiding;
    }
    SeatOccupant(character, seat);
    return true;
}

bool Vehicle::BoardTogether(Span<const EntityId> passengers)
{
    for (u32 seat = 0; seat < passengers.mCount; ++seat)
    {
        if (Actor *passenger = FindActor(passengers.mData[seat]))
        {
            passenger->SetEntityEnabled(true);
        }
    }
    const auto isMissing = [](EntityId id)
    {
        const ActorClient *client = FindActorClient(id);
        return id != kNoEntity && !(client && client->GetAnimationController()); // without it he would stand
    };
    const ModelClientObject *client = FindModelClientObject(GetId());
    if (!client || !client->GetModel() ||
        std::any_of(passengers.mData, passengers.mData + passengers.mCount, isMissing))
    {
        return false;
    }
    for (u32 seat = 0; seat < passengers.mCount; ++seat)
    {
        if (passengers.mData[seat] != kNoEntity)
        {
            BoardSeat(passengers.mData[seat], seat);
        }
    }
    return true;
}

void Vehicle::ForgetWhoIsOff(Span<const EntityId> passengers)
{
    for (u32 seat = 0; seat < passengers.mCount; ++seat)
    {
        const EntityId id = passengers.mData[seat];
        const ActorClient *rider = id != kNoEntity && mOccupants[seat] == kNoEntity ? FindActorClient(id) : nullptr;
        const bool isOff = rider && (!rider->IsAlive() || !rider->IsInMove());
        if (isOff || (id != kNoEntity && !FindActor(id)))
        {
            ForgetPassenger(id);
        }
    }
}

void Vehicle::ReleaseRider(u32 seat)
{
    DetachRider(std::exchange(mOccupants[seat], kNoEntity));
}

void Vehicle::DetachRider(EntityId id) const
{
    if (ActorClient *client = FindActorClient(id))
    {
        client->mVehicle = kNoEntity;
        client->mRiding = 0;
    }
    if (Actor *rider = FindActor(id))
    {
        rider->mRiding &= ~u32(RidesAnywhere);
        rider->mVehicle = kNoEntity;
        SendEntityMessage(*rider, CreateEntityMessage(MessageId::Detach, 0, GetClassId()));
    }
}

void Vehicle::OpenDoor(u32 seat)
{
    mOpenDoors |= u8(1u << seat);
    const EntityFlagPayload door = {.mEntity = seat / 2, .mFlag = seat % 2 == 0}; // row, and whether on the left
    SendToClientObjects(*this, CreateEntityMessage(MessageId::PlayDoorClip, door));
}

void Vehicle::EjectOccupants(u32 seats)
{
    mHasEjected = true;
    mEjectedSeats |= u8(seats);
}

void Vehicle::LetRidersOff(u32 seats)
{
    for (u32 seat = 0; seat < kSeats; ++seat)
    {
        if (seats >> seat & 1)
        {
            LeaveByDoor(*this, seat);
        }
    }
}

// Destruction

/// Kills all riders. Any other kind of damage would only cost big characters a fifth of their health.
void Vehicle::KillOccupants(const DamageEvent &event)
{
    for (u32 seat = 0; seat < kSeats; ++seat)
    {
        const EntityId id = mOccupants[seat];
        Actor *rider = FindActor(id);
        if (!rider)
        {
            continue;
        }
        rider->SetDamageable(true);
        DamageEvent death = MakeDamageEvent(kUnbandedDamage, id, 1000, GetId());
        death.mSecondId = event.mSecondId != kNoEntity ? event.mSecondId : event.mInstigator;
        death.mShot = event.mShot;
        death.mDirection = kWorldUp;
        death.mNormal = kWorldDown;
        SendDamageEvent(death);
        if (IsInside(seat) && FindActor(id))
        {
            continue;
        }
        if (rider = FindActor(id); rider)
        {
            SendToClientObjects(*rider, MessageId::OccupantVehicleDestroyed);
        }
        ReleaseRider(seat);
        ForgetPassenger(id);
    }
}

f32 Vehicle::GetSpeedOnRims() const
{
    constexpr f32 kOnRim = 0.68f;
    f32 share = 1;
    for (u32 wheel = 0; wheel < kWheels; ++wheel)
    {
        share *= IsWheelBroken(wheel) ? kOnRim : 1;
    }
    return share;
}

void Vehicle::BurstTyre(const DamageEvent &event)
{
    const Blueprint *blueprint = FindObjectBlueprint(*this);
    const auto isIt = [&](NameHash bone) { return GetBlueprintInteger(blueprint, bone, -1) == event.mBone; };
    const auto *wheel = std::ranges::find_if(VehicleAttribute::kWheelBones, isIt);
    if (event.mBone > 0 && wheel != std::end(VehicleAttribute::kWheelBones) &&
        GetBlueprintBool(blueprint, VehicleAttribute::kHasTyres, false))
    {
        BreakWheel(static_cast<u32>(wheel - VehicleAttribute::kWheelBones));
    }
}

void Vehicle::BreakWheel(u32 wheel)
{
    mBrokenParts |= 1u << wheel;
    SendState();
}

void Vehicle::TakeDamage(const DamageEvent &event, bool isCounted, bool isLocal)
{
    const GamePhysicalObject *attacker = FindGamePhysicalObject(event.mInstigator);
    if (mIsDestroyed || (attacker && attacker != this && attacker->GetTeam() == GetTeam()))
    {
        return;
    }
    const bool canDie = IsEntityLive(*this) && IsDamageable() && !gIsDamageOff;
    if (canDie)
    {
        BurstTyre(event);
    }
    if (!canDie || (mHealth > event.mAmount && !isCounted))
    {
        GamePhysicalObject::TakeDamage(event, false, isLocal);
        if (attacker && attacker != this && gVehicleHooks.mNoticeAttacker)
        {
            gVehicleHooks.mNoticeAttacker(*this, *attacker);
        }
        return;
    }
    Destroy(event);
}

/// Turns it into a wreck, however its health has run out.
void Vehicle::Kill()
{
    mIsDestroyed ? GamePhysicalObject::Kill() : Destroy(MakeDamageEvent(kUnbandedDamage, GetId(), 0, mLastAttacker));
}

void Vehicle::Destroy(const DamageEvent &event)
{
    mIsDestroyed = true;
    mDriveState = DriveState::Stopped;
    mSpeed = 0;
    mLastAttacker = event.mSecondId != kNoEntity ? event.mSecondId : event.mInstigator;
    const EntityId id = GetId();
    KillOccupants(event);
    if (!FindVehicle(id))
    {
        return;
    }
    const auto *part = std::ranges::find(VehicleAttribute::kWeakParts, static_cast<NameHash>(event.mPart));
    if (part != std::end(VehicleAttribute::kWeakParts))
    {
        const u32 number = static_cast<u32>(part - VehicleAttribute::kWeakParts);
        mBrokenParts |= 1u << (kWheels + number);
        const VehiclePartDestroyedPayload payload{number, event.mInstigator, event.mSecondId};
        SendToClientObjects(*this, CreateEntityMessage(MessageId::VehiclePartDestroyed, payload, GetClassId()));
    }
    else
    {
        const VehicleDestroyedPayload payload{event.mPosition, event.mInstigator, event.mSecondId};
        SendToClientObjects(*this, CreateEntityMessage(MessageId::VehicleDestroyed, payload, GetClassId()));
    }
    SetVelocity({});
    SetAngularVelocity({});
    const f32 before = mHealth;
    Kill(); // stops its AI, too
    FireScaledThresholdEvents(*this, before, 0, mMaximumHealth);
    DamageEvent death = event;
    death.mTarget = id;
    ScoreObjectKill(death);
    SendState();
    if (const NameHash blast = GetBlueprintInt(FindObjectBlueprint(*this), VehicleAttribute::kBlast, 0))
    {
        ApplyBlast({.mPosition = GetPosition() + kWorldUp, .mDefinition = blast, .mSource = id, .mSpared = id});
    }
}

// Frame updates

void Vehicle::UpdateRest()
{
    const bool isAtRest = mIsDestroyed || (mSpeed == 0 && mDriveState == DriveState::Stopped);
    if (isAtRest == mIsAtRest)
    {
        return;
    }
    mIsAtRest = isAtRest;
    SetBlocksNavigation(isAtRest);
    if (isAtRest)
    {
        UpdateBlockedNavLinks();
    }
    RefreshNavBlocking(!isAtRest);
}

/// Returns true if contact hurts the character: at first, and once a second if it lasts.
bool Vehicle::HurtsAgain(EntityId touched)
{
    constexpr f32 kPause = 1; // second: by then the vehicle has passed
    const f32 now = gFrameTimer.mScaledTime;
    for (u32 i = mHurt.GetCount(); i > 0; --i)
    {
        if (now - mHurt[i - 1].mTime >= kPause)
        {
            mHurt.RemoveArrayElements(i - 1);
        }
        else if (mHurt[i - 1].mEntity == touched)
        {
            return false;
        }
    }
    mHurt.GrowAndAppend({touched, now});
    return true;
}

/// Kills characters in front of it, and hurts those at its sides, the more the faster it is.
void Vehicle::HurtTouched()
{
    constexpr f32 kLeastSpeed = 0.5f, kShareOfHealth = 0.3f, kOffGround = 0.7f; // metres a second, -, metres
    const PhysicsComponent *body = GetPhysicsComponent();
    const EntityCollisionShape *shape = body ? body->GetPhysicsComponentShape() : nullptr;
    if (mIsDestroyed || !shape || mSpeed < kLeastSpeed)
    {
        return;
    }
    const Vector3 half = shape->GetBounds().GetHalfExtents();
    const f32 front = half.z / Length3({half.x, 0, half.z});
    const f32 reference = GetTopSpeed();
    DynamicArray<EntityId> touched; // the list may change while they are hurt
    for (const ContactPartner &partner : body->GetContactPartners())
    {
        if (FindActor(partner.mEntity) && !IsOccupant(partner.mEntity))
        {
            touched.GrowAndAppend(partner.mEntity);
        }
    }
    const Matrix3 orientation = GetOrientation();
    const Vector3 place = GetPosition();
    for (const EntityId id : touched)
    {
        const Actor *actor = FindActor(id);
        if (!actor || actor->GetHealth() <= 0 || IsCarefulWith(*actor))
        {
            continue;
        }
        const Vector3 way = Normalised(actor->GetPosition() - place);
        const f32 ahead = Dot3(way, orientation.GetForward());
        // Players of other machines who ride on top appear a little behind their real position.
        const bool isOnTop = Dot3(actor->GetPosition() - place, -orientation.GetDown()) > kOffGround;
        const bool isRunOver = ahead >= front;
        if (ahead < -front || isOnTop || (!isRunOver && !HurtsAgain(id)))
        {
            continue;
        }
        const f32 side = std::max(mSpeed, reference) / reference * actor->GetMaximumHealth() * kShareOfHealth;
        DamageEvent event = MakeDamageEvent(kRunOverDamage, id, isRunOver ? 1000 : side, GetId());
        event.mPosition = GetEntityMiddlePoint(*actor);
        event.mDirection = Normalised(way + kWorldUp * 0.7f);
        event.mNormal = kWorldUp;
        event.mImpulse = isRunOver ? 36 * mSpeed : 0;
        SendDamageEvent(event);
    }
}

void Vehicle::Update()
{
    GamePhysicalObject::Update();
    if (!IsEntityLive(*this))
    {
        return;
    }
    UpdateRest();
    if (mReseats && FindModelClientObject(GetId()))
    {
        mReseats = false;
        for (u32 seat = 0; seat < kSeats; ++seat)
        {
            SeatOccupant(mOccupants[seat], seat);
        }
    }
    if (mEjectedSeats != 0 && !mIsDestroyed)
    {
        LetRidersOff(mEjectedSeats);
    }
    mOpenDoors = mSpeed < 1 ? mOpenDoors : 0;
    HurtTouched();
}

// Life cycle

void Vehicle::ReapplyState()
{
    RebuildCollisionShape();
    UseMesh(GetPhysicsComponent());
    GamePhysicalObject::ReapplyState();
}

void Vehicle::Activate()
{
    GamePhysicalObject::Activate();
    for (const EntityId id : mOccupants)
    {
        if (Actor *rider = FindActor(id))
        {
            rider->SetEntityEnabled(true);
            mReseats = true;
        }
    }
}

void Vehicle::Deactivate()
{
    for (const EntityId id : mOccupants)
    {
        if (Actor *rider = FindActor(id))
        {
            rider->SetEntityEnabled(false);
        }
    }
    GamePhysicalObject::Deactivate();
}

/// Removes its riders too.
void Vehicle::Shutdown()
{
    for (const EntityId id : mOccupants)
    {
        if (Actor *rider = FindActor(id))
        {
            DestroyEntityAndNotify(*rider);
        }
    }
    GamePhysicalObject::Shutdown();
}

bool Vehicle::HandleMessage(const EntityMessage &message)
{
    switch (message.mId)
    {
    case MessageId::RequestMove:
    case MessageId::EndMove:
        RepostEntityMessage(message, ToClientObjects, GetId());
        return true;
    case MessageId::EjectWhenDriverDies:
    case MessageId::KeepWhenDriverDies:
        mEjectsWhenDriverDies = message.mId == MessageId::EjectWhenDriverDies;
        [[fallthrough]];
    case MessageId::StartDriving:
    case MessageId::BrakeVehicle:
    case MessageId::DriveToNode:
    case MessageId::SetVehicleSpeed:
    case MessageId::ForceNextSpline:
    case MessageId::SetTargetFilter:
    case MessageId::SetShootAt:
        if (GetAi())
        {
            GetAi()->QueueMessageCopy(message);
        }
        return true;
    case MessageId::EjectOccupants:
        if (const auto *seats = message.GetPayload<WordPayload>(); seats && !mHasEjected)
        {
            EjectOccupants(seats->mValue & 1 ? kAllSeats : seats->mValue >> 1);
        }
        return true;
    case MessageId::RestoreHealth: // a wreck stays one
        if (!mIsDestroyed)
        {
            GamePhysicalObject::HandleMessage(message);
            mBrokenParts = 0; // tyres and tracks, too
            SendState();
        }
        return true;
    default:
        return GamePhysicalObject::HandleMessage(message);
    }
}

// State for client halves and checkpoints

void Vehicle::FillState(VehicleStateRecord &state) const
{
    const Vector3 velocity = GetVelocity();
    state.mBits = IsDamageable() ? ObjectIsDamageable : 0u;
    state.mRotation = QuaternionFromMatrix3(GetOrientation());
    state.mPosition = GetPosition();
    state.mHealth = mHealth;
    state.mStateFlags = GetStateFlags();
    state.mAttachParent = mAttachParent;
    state.mAttachParameter = mAttachParameter;
    state.mBlueprintName = mBlueprintName;
    state.mSpeed = Length3({velocity.x, 0, velocity.z});
    state.mDriveState = mDriveState;
    state.mTurn = mTurn;
    state.mIsDestroyed = mIsDestroyed;
    state.mBrokenParts = mBrokenParts;
    state.mOccupants = CountOccupants();
}

void Vehicle::FillWheeledState(WheeledStateRecord &state) const
{
    FillState(state);
    state.mSteering = mSteering;
    state.mVelocity = GetVelocity();
}

void Vehicle::WriteReplicatedState(Stream &stream) const
{
    GamePhysicalObject::WriteReplicatedState(stream);
    WriteStreamBool(stream, mIsDestroyed);
    WriteStreamU32(stream, mBrokenParts);
    WriteStreamU32(stream, mOpenDoors);
}

void Vehicle::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Version(kVersion);
    GamePhysicalObject::TransferFields(fields);
    fields.If(version > 2, mIsDestroyed);
    fields.If(version > 3, mHasEjected);
    fields.If(version > 4, mBrokenParts);
    if (version > 5)
    {
        fields.Value(kNoEntity); // another object as its wreck
    }
    fields.If(version > 6, mEjectsWhenDriverDies);
    const u32 ejected = version > 7 ? fields.Value(u32(mEjectedSeats)) : mHasEjected ? kAllSeats : 0;
    fields.Set(mEjectedSeats, u8(ejected)); // pending exits continue
    fields.Set(mOpenDoors, u8(version > 7 ? fields.Value(u32(mOpenDoors)) : 0));
    if (fields.IsReading() && mIsDestroyed)
    {
        fields.Edit(*this).DestroyAiController();
    }
}
}
