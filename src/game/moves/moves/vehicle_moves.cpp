#include "game/moves/moves/vehicle_moves.h"

#include "animation/clip_player.h"
#include "animation/clip_tags.h"
#include "core/maths/scalar.h"
#include "core/time/frame_timer.h"
#include "entity/messages/entity_message.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/damage_event.h"
#include "game/characters/reference_points.h"
#include "game/objects/vehicles/vehicle_attributes.h"
#include "game/objects/vehicles/vehicle_client.h"
#include "physics/collision/ray_cast.h"
#include "physics/physics_component.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <bit>
#include <iterator>
#include <utility>

namespace Kovra
{
VehiclePassengerIdleMove::VehiclePassengerIdleMove(GameMoveManager &manager, NameHash id, MoveKind kind)
    : GameMove(manager, id, kind)
{
    mIsContinuous = mIsHolding = true;
}

/// Lets other riders pass through him. On a crowded bed they would push him off in bends, above all where they lag.
static void LetOthersPass(const ActorClient &rider, bool isPassable)
{
    if (PhysicsComponent *body = rider.GetPhysicsComponent())
    {
        body->SetPhysicsBodyFlag(BodyPassesOthers, isPassable);
    }
}

bool VehiclePassengerIdleMove::Begin(const MoveRequestView &view)
{
    const auto request = ReadMoveRequest<PassengerMoveRequest>(view);
    if (!view || request.mVehicle == kNoEntity)
    {
        return false;
    }
    mVehicle = request.mVehicle;
    mOrders = {};
    SetMoveAnimation(request.mClip);
    if (request.mClip != 0)
    {
        SetMoveAnimationBlend(0, 0, true);
        mAnimation.mReplacesStance = true;
        GetCharacter().HolsterWeapon();
    }
    LetOthersPass(GetCharacter(), true);
    return GameMove::Begin(view);
}

/// The driver leans over the wheel. Passengers lean back as the vehicle speeds up, and forward as it brakes.
void VehiclePassengerIdleMove::Lean(f32 time)
{
    constexpr u32 kDrives = 0x202; // in a lorry or a car
    constexpr f32 kRate = 0.6f;    // a second
    constexpr f32 kShare = 0.16f;  // for each metre a second squared
    constexpr u32 kPriority = 0x2C000;
    constexpr u32 kFlags = AnimationNode::Active | AnimationNode::AutomaticId | AnimationNode::RemoveOnCommand |
                           AnimationNode::Overlay | AnimationNode::Loop;
    const PhysicalObjectClient *vehicle = FindPhysicalObjectClient(mVehicle);
    AnimationTree *tree = mManager.FindAnimationTree();
    if (!vehicle || !vehicle->IsDrivenObject() || !tree)
    {
        return;
    }
    const auto &seen = static_cast<const VehicleClient &>(*vehicle);
    const bool isDriver = (GetCharacter().mRiding & kDrives) != 0;
    const f32 wanted = !isDriver                ? 0.5f + kShare * seen.GetSprings().GetAccelerationAhead()
                       : seen.GetSpeed() > 0.1f ? 0
                                                : 0.5f;
    mLean += ClampValue(ClampToUnit(wanted) - mLean, -kRate * time, kRate * time);
    AnimationClipPlayer *player = FindAnimationNode(*tree, mLeanNode);
    if (!player)
    {
        const NameHash clip = GetBlueprintInt(FindObjectBlueprint(seen), VehicleAttribute::kLeanClip, 0);
        player = clip != 0 ? AddAnimationPlayerAutoId(*tree, kFlags, kPriority, clip, new AnimationWeightModifier(1))
                           : nullptr;
        mLeanNode = player ? player->mId : 0;
    }
    if (player)
    {
        SetAnimationNodeStopPosition(*player, mLean);
        SetAnimationNodePosition(*player, mLean, true);
    }
}

/// Otherwise all on a bench would breathe as one.
bool VehiclePassengerIdleMove::StartAnimation()
{
    constexpr u32 kGoldenRatio = 0x9E3779B9; // of 2^32: spreads neighbours evenly, also with ids too large for f32
    const bool isStarted = GameMove::StartAnimation();
    if (isStarted)
    {
        mAnimation.SkipTo(static_cast<f32>(GetCharacter().GetId() * kGoldenRatio >> 8) * 0x1p-24f);
    }
    return isStarted;
}

void VehiclePassengerIdleMove::Tick(f32 time)
{
    Lean(time);
    GameMove::Tick(time);
}

void VehiclePassengerIdleMove::StopLeaning()
{
    AnimationTree *tree = mManager.FindAnimationTree();
    if (tree && mLeanNode != 0)
    {
        RemoveAnimationNode(*tree, mLeanNode);
    }
    mLeanNode = 0;
    LetOthersPass(GetCharacter(), false);
}

void VehiclePassengerIdleMove::End()
{
    StopLeaning();
    GameMove::End();
}

void VehiclePassengerIdleMove::Finish()
{
    StopLeaning();
    GameMove::Finish();
}

static VehiclePassengerIdleMove *FindRide(const MoveManager &rider)
{
    return static_cast<VehiclePassengerIdleMove *>(rider.FindMoveById(MoveId::kVehiclePassengerIdle));
}

// A tank's commander

static constexpr NameHash kCommanderMoves[] = {MoveId::kTankCommanderIdle,
                                               HashName("Dravik2_Move_TankCommanderEmerge"),
                                               HashName("Dravik2_Move_TankCommanderEmergedIdle"),
                                               HashName("Dravik2_Move_TankCommanderUnemerge")};

TankCommanderMove::TankCommanderMove(GameMoveManager &manager, NameHash id, MoveKind kind)
    : GameMove(manager, id, kind),
      mStage(static_cast<Stage>(std::ranges::find(kCommanderMoves, id) - std::begin(kCommanderMoves)))
{
    mIsContinuous = mIsHolding = mStage == Stage::Inside || mStage == Stage::LooksOut;
    mHasSilentStart = true; // each machine sees the hatch
}

static const VehicleClient *FindRidden(const MoveManager &rider)
{
    const PhysicalObjectClient *object = FindPhysicalObjectClient(FindRide(rider)->mVehicle);
    return object && object->IsDrivenObject() ? static_cast<const VehicleClient *>(object) : nullptr;
}

bool TankCommanderMove::CanAutoStart()
{
    const VehicleClient *tank = FindRidden(mManager);
    return GetCharacter().IsAlive() && tank &&
           (mStage == Stage::Inside || mStage == Stage::LooksOut || tank->IsHatchOpen() == (mStage == Stage::Emerges));
}

bool TankCommanderMove::Begin(const MoveRequestView &view)
{
    VehiclePassengerIdleMove &ride = *FindRide(mManager);
    ride.mVehicle = view ? ReadMoveRequest<PassengerMoveRequest>(view).mVehicle : ride.mVehicle;
    const VehicleClient *tank = FindRidden(mManager);
    const NameHash clip =
        tank ? GetBlueprintInt(FindObjectBlueprint(*tank), VehicleAttribute::kCommanderClips[u32(mStage)], 0) : 0;
    if (clip == 0)
    {
        return false;
    }
    SetMoveAnimation(clip);
    SetMoveAnimationBlend(view ? 0 : 0.15f, 0, true);
    mAnimation.mReplacesStance = true;
    if (mStage == Stage::Inside)
    {
        GetCharacter().HolsterWeapon();
    }
    return GameMove::Begin(view);
}

bool TakeDismountOrders(MoveManager &rider, const EntityMessage &message)
{
    using Way = DismountOrders::Way;
    struct Words
    {
        NameHash mWords[6];
    };
    VehiclePassengerIdleMove *ride = FindRide(rider);
    const u32 count = message.mId == MessageId::LeaveVehicle         ? 1
                      : message.mId == MessageId::LeaveTruckRear     ? 6
                      : message.mId == MessageId::LeaveTruckRearNext ? 3
                                                                     : 0;
    if (count == 0)
    {
        return false;
    }
    if (!ride || message.mPayloadSize < count * sizeof(NameHash))
    {
        return true;
    }
    constexpr f32 kLate = 1.5f; // seconds: the connection was down, and he got off long ago
    if (gFrameTimer.mGameClock - message.mTimeStamp > kLate)
    {
        if (rider.GetCurrentMove() == ride)
        {
            rider.AbortCurrentMove();
        }
        return true;
    }
    Words words = {};
    __builtin_memcpy(&words, message.mPayload, count * sizeof(NameHash));
    const auto &[first, second, third, fourth, fifth, sixth] = words.mWords;
    ride->mOrders = count == 1 ? DismountOrders{.mWay = Way::Door, .mClip = first}
                    : count == 3
                        ? DismountOrders{.mWay = Way::Side, .mClip = first, .mLandClip = second, .mJumpLocator = third}
                        : DismountOrders{.mWay = Way::Tail,
                                         .mClip = first,
                                         .mWalkClip = second,
                                         .mJumpClip = third,
                                         .mLandClip = fourth,
                                         .mWalkLocator = fifth,
                                         .mJumpLocator = sixth};
    return true;
}

// Dying in his seat

static constexpr NameHash kDies = HashName("Dravik2_Move_VehicleDeath");
static constexpr NameHash kIsDead = HashName("Dravik2_Move_VehicleDeathIdle");
static constexpr NameHash kHasLongDied = HashName("Dravik2_Move_VehicleDeathIdleFromCheckPoint");
static constexpr NameHash kFallsOut = HashName("Dravik2_Move_VehicleDeathSpecial");

static const Blueprint *FindSeat(const ActorClient &rider, const ModelClientObject &vehicle)
{
    constexpr u32 kCommandersSeat = 1;
    if (rider.mRiding & RidesAsTankCommander)
    {
        return FindVehicleSubRecord(vehicle, kCommandersSeat);
    }
    const u32 places = (rider.mRiding & (RidesInTruck | RidesInCar)) >> 1;
    constexpr u32 kTruckSeats = 8;
    return places == 0 ? nullptr : FindVehicleSubRecord(vehicle, u32(std::countr_zero(places)) % kTruckSeats);
}

template <class Request>
static void AskForMove(const ActorClient &rider, const Request &request)
{
    if (EntityMessage *message = CreateEntityMessage(MessageId::RequestMove, request))
    {
        message->mAddress = message->mSecondId = rider.GetId();
        rider.GetMoveManager()->HandleMessage(*message); // each machine asks its own half
        ReleaseEntityMessage(message);
    }
}

/// Lets a rider in the front of a car fall out by his door. Returns false if his seat has no clip for it.
static bool FallOut(const ActorClient &rider, const Blueprint *seat)
{
    constexpr u32 kLeftSeat = 0x200, kRightSeat = 0x400;
    VehicleDeathMoveRequest request;
    request.mMove = kFallsOut;
    request.mClip = GetBlueprintInt(seat, SeatAttribute::kFallsOutClip, 0);
    if (request.mClip == 0 || !(rider.mRiding & (kLeftSeat | kRightSeat)))
    {
        return false;
    }
    if (Vehicle *vehicle = FindVehicle(FindRide(*rider.GetMoveManager())->mVehicle))
    {
        vehicle->OpenDoor(rider.mRiding & kLeftSeat ? 0 : 1);
    }
    AskForMove(rider, request);
    return true;
}

void KeepSeat(ActorClient &rider)
{
    const EntityId id = rider.IsRiding() ? rider.GetAttachParent() : kNoEntity;
    const ModelClientObject *vehicle = id != kNoEntity ? FindModelClientObject(id) : nullptr;
    if (!vehicle || !rider.GetMoveManager() || rider.GetMoveManager()->GetCurrentMove() ||
        !rider.GetAnimationController())
    {
        return;
    }
    const bool wasRiding = std::exchange(FindRide(*rider.GetMoveManager())->mVehicle, id) == id;
    if (rider.IsRagdoll() && wasRiding) // he has just fallen out
    {
        return;
    }
    if (!rider.IsAlive())
    {
        rider.StopRagdoll(); // he was dead when this machine first heard of him, but not yet that he rides
        DieInVehicle(rider, nullptr, true);
        return;
    }
    PassengerMoveRequest request;
    request.mMove = rider.mRiding & RidesAsTankCommander ? MoveId::kTankCommanderIdle : MoveId::kVehiclePassengerIdle;
    request.mClip = GetBlueprintInt(FindSeat(rider, *vehicle), SeatAttribute::kClip, 0);
    request.mVehicle = id;
    if (request.mClip != 0)
    {
        AskForMove(rider, request);
    }
}

/// Returns what follows SeatAttribute::kDiesClip and kDeadClip in the names of a tank commander's clips for this side.
/// Without such clips he has the same for all sides.
static const char *GetHitSide(const ActorClient &rider, const DamageRecord &hit)
{
    constexpr f32 kEighthTurn = 0.707f; // cosine
    const Vector3 way = -Normalised(hit.mDirection);
    const f32 ahead = Dot3(way, rider.GetOrientation().GetForward());
    return ahead > kEighthTurn                                ? "Front"
           : ahead < -kEighthTurn                             ? "Back"
           : Dot3(way, rider.GetOrientation().GetRight()) > 0 ? "Right"
                                                              : "Left";
}

bool DieInVehicle(ActorClient &rider, const DamageRecord *hit, bool hasLongDied)
{
    constexpr u32 kWays = 4;
    const u32 way = rider.GetId() % kWays; // the same on all machines, and in all checkpoints
    MoveManager *moves = rider.IsRiding() ? rider.GetMoveManager() : nullptr;
    const EntityId known = rider.mVehicle; // on the host only
    const ModelClientObject *vehicle =
        moves ? FindModelClientObject(known != kNoEntity ? known : FindRide(*moves)->mVehicle) : nullptr;
    const Blueprint *seat = vehicle ? FindSeat(rider, *vehicle) : nullptr;
    if (seat && !hasLongDied && (!hit || hit->mInstigator != vehicle->GetId()) && FallOut(rider, seat))
    {
        return true;
    }
    const bool isOnBed = GetBlueprintInt(seat, SeatAttribute::kBedDeadClip, 0) != 0;
    const char *side = hit && (rider.mRiding & RidesAsTankCommander) ? GetHitSide(rider, *hit) : "";
    const auto findClip = [&](NameHash name, NameHash onBed)
    {
        return isOnBed ? GetBlueprintInt(seat, onBed + way, 0)
                       : GetBlueprintInt(seat, HashNameContinue(name, side), GetBlueprintInt(seat, name, 0));
    };
    VehicleDeathMoveRequest request;
    request.mIdleClip = findClip(SeatAttribute::kDeadClip, SeatAttribute::kBedDeadClip);
    request.mClip = findClip(SeatAttribute::kDiesClip, SeatAttribute::kBedDiesClip);
    if (request.mIdleClip == 0 || request.mClip == 0)
    {
        return false;
    }
    request.mMove = hasLongDied ? kHasLongDied : kDies;
    request.mClip = hasLongDied ? request.mIdleClip : request.mClip;
    AskForMove(rider, request);
    return true;
}

void LeaveWreck(ActorClient &rider)
{
    rider.mVehicle = kNoEntity;
    rider.mRiding = 0;
    if (rider.IsAlive() || rider.IsRagdoll() || !rider.GetMoveManager())
    {
        return;
    }
    rider.GetMoveManager()->AbortCurrentMove();
    rider.RagdollCharacterWithImpulse({}, {});
}

VehicleDeathMove::VehicleDeathMove(GameMoveManager &manager, NameHash id, MoveKind kind) : GameMove(manager, id, kind)
{
    mIsForTheDead = true;
    mHasSilentStart = mHasSilentFinish = true;
}

bool VehicleDeathMove::Begin(const MoveRequestView &view)
{
    const auto request = ReadMoveRequest<VehicleDeathMoveRequest>(view);
    static_cast<VehicleDeathIdleMove *>(mManager.FindMoveById(kIsDead))->mClip = request.mIdleClip;
    SetMoveAnimation(request.mClip);
    SetMoveAnimationBlend(0.2f, 0, true);
    mAnimation.mReplacesStance = true;
    return GameMove::Begin(view);
}

VehicleDeathIdleMove::VehicleDeathIdleMove(GameMoveManager &manager, NameHash id, MoveKind kind)
    : GameMove(manager, id, kind)
{
    mIsForTheDead = true;
    mIsContinuous = mIsHolding = true;
    mHasSilentStart = true;
}

bool VehicleDeathIdleMove::Begin(const MoveRequestView &view)
{
    mClip = view ? ReadMoveRequest<VehicleDeathMoveRequest>(view).mClip : mClip;
    SetMoveAnimation(mClip);
    SetMoveAnimationBlend(0, 0, true);
    mAnimation.mReplacesStance = true;
    return GameMove::Begin(view);
}

VehicleDeathSpecialMove::VehicleDeathSpecialMove(GameMoveManager &manager, NameHash id, MoveKind kind)
    : GameMove(manager, id, kind)
{
    mIsForTheDead = true;
    mHasSilentStart = mHasSilentFinish = true;
}

bool VehicleDeathSpecialMove::Begin(const MoveRequestView &view)
{
    SetMoveAnimation(ReadMoveRequest<VehicleDeathMoveRequest>(view).mClip);
    SetMoveAnimationBlend(0.2f, 0, true);
    mAnimation.mReplacesStance = true;
    return GameMove::Begin(view);
}

void VehicleDeathSpecialMove::Finish()
{
    GameMove::Finish();
    if (!GetCharacter().IsRagdoll())
    {
        GetCharacter().RagdollCharacterWithImpulse({}, {});
    }
    if (const Vehicle *vehicle = FindVehicle(FindRide(mManager)->mVehicle)) // it may drive on
    {
        SendToClientObjects(GetCharacter(), MessageId::OccupantVehicleDestroyed); // guests may still see him sit
        vehicle->DetachRider(GetCharacter().GetId());
    }
}

// Getting off

DismountPartMove::DismountPartMove(GameMoveManager &manager, NameHash id, MoveKind kind) : GameMove(manager, id, kind)
{
    mHasSilentStart = true; // each machine is told what begins it
}

VehiclePassengerIdleMove &DismountPartMove::GetRide() const
{
    return *FindRide(mManager);
}

Move *DismountPartMove::Update()
{
    ActorClient &character = GetCharacter();
    if (mTakesWeapon && mAnimation.GetTags() & ClipTag::WeaponToHand && character.IsCurrentWeaponPutAway())
    {
        character.DrawWeapon(false);
    }
    return GameMove::Update();
}

void DismountPartMove::End()
{
    PassThroughVehicle(false);
    GameMove::End();
}

void DismountPartMove::PassThroughVehicle(bool isPassing)
{
    const ModelClientObject *vehicle = isPassing ? FindModelClientObject(GetRide().mVehicle) : nullptr;
    const PhysicsComponent *wall = vehicle ? vehicle->GetPhysicsComponent() : nullptr;
    if (PhysicsComponent *body = GetCharacter().GetPhysicsComponent())
    {
        body->SetPhysicsBodyLink(wall ? wall->GetBodyId() : kNoBody);
    }
}

void DismountPartMove::Play(NameHash clip, f32 blendTime, f32 blendOutTime)
{
    SetMoveAnimation(clip);
    SetMoveAnimationBlend(blendTime, blendOutTime, true);
}

void DismountPartMove::TurnTo(const Vector3 &ahead, f32 seconds)
{
    const Vector3 level = Normalised({ahead.x, 0, ahead.z});
    mOrientation.Aim(QuaternionFromMatrix3(MatrixFromDirection(level)), seconds, PathKind::Straight);
    AttachMoveOrientationTarget();
}

void DismountPartMove::GoAlongClip(const Vector3 &ahead, bool isToGround)
{
    const Vector3 level = Normalised({ahead.x, 0, ahead.z});
    MotionPlace end;
    mAnimation.GetRoot(1, end);
    const Vector3 place = GetCharacter().GetPosition() + ToWorld(MatrixFromDirection(level), end.mPosition);
    constexpr f32 kLift = 0.6f; // metres: on a slope the ground may be higher than in the clip
    mPosition.Aim(isToGround ? FindGroundBelow(place + kWorldUp * kLift) : place,
                  mAnimation.GetDuration(),
                  PathKind::EndsAtTarget);
    AttachMovePositionTarget();
}

/// Gets out on the side where he sits.
bool VehicleDismountMove::Begin(const MoveRequestView &view)
{
    VehiclePassengerIdleMove &ride = GetRide();
    const ModelClientObject *vehicle = FindModelClientObject(ride.mVehicle);
    if (!vehicle)
    {
        return false;
    }
    const Vector3 right = vehicle->GetOrientation().GetRight();
    const bool isRight = Dot3(GetCharacter().GetPosition() - vehicle->GetPosition(), right) > 0;
    mTakesWeapon = GetBlueprintBool(FindObjectBlueprint(GetCharacter()), ActorAttribute::kDrawsAtTheDoor, true);
    Play(ride.mOrders.mClip, 0.1f, 0.1f);
    ride.mOrders = {};
    TurnTo(isRight ? right : -right, 0.35f);
    GoAlongClip(isRight ? right : -right);
    PassThroughVehicle(true);
    return GameMove::Begin(view);
}

void VehicleDismountMove::Finish()
{
    PassThroughVehicle(false);
    GameMove::Finish();
}

bool VehicleDismountStandMove::Begin(const MoveRequestView &view)
{
    Play(GetRide().mOrders.mClip, 0.1f, 0.1f);
    GetRide().mOrders.mWay = DismountOrders::Way::None;
    GoAlongClip(GetCharacter().GetOrientation().GetForward(), false);
    PassThroughVehicle(true);
    return GameMove::Begin(view);
}

/// Walks to the place from which he jumps.
bool VehicleDismountWalkMove::Begin(const MoveRequestView &view)
{
    constexpr f32 kSpeed = 1.66f; // metres a second
    const VehiclePassengerIdleMove &ride = GetRide();
    Vector3 place;
    Matrix3 heading;
    if (!GetEntityLocatorTransform(ride.mVehicle, ride.mOrders.mWalkLocator, &place, &heading))
    {
        return false;
    }
    Play(ride.mOrders.mWalkClip, 0.1f, 0.1f);
    mPosition.Aim(place, Length3(place - GetCharacter().GetPosition()) / kSpeed, PathKind::Straight);
    AttachMovePositionTarget();
    TurnTo(heading.GetForward(), 0.25f);
    return GameMove::Begin(view);
}

bool VehicleDismountJumpMove::Begin(const MoveRequestView &view)
{
    const VehiclePassengerIdleMove &ride = GetRide();
    Matrix3 heading = GetCharacter().GetOrientation();
    GetEntityLocatorTransform(ride.mVehicle, ride.mOrders.mJumpLocator, nullptr, &heading);
    Play(ride.mOrders.mJumpClip, 0.2f, 0.1f);
    TurnTo(heading.GetForward(), 0.2f);
    GoAlongClip(heading.GetForward());
    return GameMove::Begin(view);
}

bool VehicleDismountJumpSideMove::Begin(const MoveRequestView &view)
{
    VehiclePassengerIdleMove &ride = GetRide();
    Matrix3 heading;
    ride.mOrders.mWay = DismountOrders::Way::None;
    if (!GetEntityLocatorTransform(ride.mVehicle, ride.mOrders.mJumpLocator, nullptr, &heading))
    {
        return false;
    }
    Play(ride.mOrders.mClip, 0.2f, 0.1f);
    TurnTo(heading.GetForward(), 0.4f);
    GoAlongClip(heading.GetForward());
    PassThroughVehicle(true);
    return GameMove::Begin(view);
}

VehicleDismountLandMove::VehicleDismountLandMove(GameMoveManager &manager, NameHash id, MoveKind kind)
    : DismountPartMove(manager, id, kind)
{
    mCanExitEarly = true;
}

bool VehicleDismountLandMove::Begin(const MoveRequestView &view)
{
    Play(GetRide().mOrders.mLandClip, 0.1f, 0.2f);
    PassThroughVehicle(false);
    return GameMove::Begin(view);
}
}
