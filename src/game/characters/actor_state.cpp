#include "game/characters/actor_state.h"

#include "core/maths/finite.h"
#include "core/maths/heading_smoother.h"
#include "core/streams/packed_values.h"
#include "core/time/frame_timer.h"
#include "core/time/rate_limit.h"
#include "entity/core/friend_place.h"
#include "entity/core/transform_interpolator.h"
#include "entity/messages/entity_message.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/guest_requests.h"
#include "game/characters/player_info.h"
#include "game/objects/vehicles/vehicle.h"
#include "physics/collision/ray_cast.h"
#include "physics/lift_room.h"
#include "physics/nearby_bodies.h"
#include "physics/physics_component.h"
#include "play/game_settings.h"
#include "play/level_state.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprint_queries.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace Kovra
{
static constexpr f32 kLongestSilence = 0.5f; // seconds after which a player's connection counts as down

namespace
{
// Flags in messages to the client halves. No other file knows these bits.
enum FirstFlag : u32
{
    FirstIsHeard = 0x2, // cleared while its player's connection is down
    FirstAimsThroughSight = 0x4,
    FirstPlayerDriven = 0x8,
    FirstPlayerSide = 0x10,
    FirstHoldsDownedPose = 0x20,
    FirstBinoculars = 0x80,
    FirstTaken = 0x100,
};
enum SecondFlag : u32
{
    SecondMayRise = 0x1,
    SecondUnfinishable = 0x2,
    SecondSearched = 0x4,
    SecondOnVehicle = 0x8,
    SecondInMarkup = 0x800,
    SecondSecondAppearance = 0x4000,
    SecondDownAndOut = 0x100000,
    SecondLowVisibility = 0x400000,
    SecondCarriesFlag = 0x2000000,
    SecondCarriesPart = 0x40000000,
};
constexpr u32 kAwareBits[] = {0x20000, 0x40000, 0x10000000, 0x20000000};

constexpr u8 CharacterStateRecord::*kRecordFlags[] = {&CharacterStateRecord::mAimsThroughSight,
                                                      &CharacterStateRecord::mIsPlayerControlled,
                                                      &CharacterStateRecord::mIsCrouched,
                                                      &CharacterStateRecord::mIsProne,
                                                      &CharacterStateRecord::mIsDowned,
                                                      &CharacterStateRecord::mUsesBinoculars,
                                                      &CharacterStateRecord::mIsTaken,
                                                      &CharacterStateRecord::mFlag12};
}

static u32 Bit(bool isSet, u32 bit)
{
    return isSet ? bit : 0;
}

void SetPlayerFlag(ActorState &state, u32 value, EntityId player)
{
    if (const u32 index = GetFriendPlace(player); index < kMostFriends)
    {
        state.mSecondFlags = (state.mSecondFlags & ~kAwareBits[index]) | Bit(value & 1, kAwareBits[index]);
    }
}

void SetPlayerScale(ActorState &state, f32 percent, EntityId player)
{
    if (player == kNoEntity)
    {
        std::fill(state.mAwareness, state.mAwareness + 4, 1.0f);
    }
    else if (const u32 index = GetFriendPlace(player); index < kMostFriends)
    {
        state.mAwareness[index] = percent * 0.01f;
    }
}

void PackAngles(const Vector3 &direction, f32 (&outAngles)[3])
{
    outAngles[0] = GetHeading(direction) / kPi;
    outAngles[1] = std::asin(std::clamp(direction.y, -1.0f, 1.0f)) / (kPi / 2);
    outAngles[2] = 0;
}

Vector3 UnpackAngles(const f32 (&angles)[3])
{
    const f32 heading = std::clamp(angles[0], -1.0f, 1.0f) * kPi;
    const f32 pitch = std::clamp(angles[1], -1.0f, 1.0f) * (kPi / 2);
    return {std::sin(heading) * std::cos(pitch), std::sin(pitch), std::cos(heading) * std::cos(pitch)};
}

ActorState Actor::BuildActorState() const
{
    ActorState state;
    state.mBits = Bit(IsDamageable(), 1) | 2; // 2: its status effect is over
    state.mRotation = QuaternionFromMatrix3(GetOrientation());
    state.mPosition = GetPosition();
    state.mHealth = GetHealth();
    state.mStateFlags = GetStateFlags();
    state.mAttachParent = mAttachParent;
    state.mAttachParameter = mAttachParameter;
    state.mBlueprintName = mBlueprintName;
    state.mStatusEffect = GetStatusEffect();
    constexpr Vector3 kNowhere = {0, 0, 1}; // until its AI runs: then it looks ahead
    PackAngles(mLookDirection == kNowhere ? GetOrientation().GetForward() : mLookDirection, state.mAim);
    PackAngles(mMoveDirection, state.mMove);
    state.mSpeedClass = static_cast<u32>(mSpeedClass);
    state.mStance = static_cast<u32>(mStance);
    const bool isHeard = gFrameTimer.mGameClock - mStateReceivedTime < kLongestSilence;
    state.mFirstFlags = Bit(isHeard, FirstIsHeard) | Bit(mFlags.mAimsThroughSight, FirstAimsThroughSight) |
                        Bit(mFlags.mIsPlayerDriven, FirstPlayerDriven) | Bit(mFlags.mIsPlayerSide, FirstPlayerSide) |
                        Bit(mFlags.mHoldsDownedPose, FirstHoldsDownedPose) |
                        Bit(mFlags.mUsesBinoculars, FirstBinoculars) | Bit(mFlags.mIsTaken, FirstTaken);
    const ActorClient *client = FindActorClient(GetId());
    const bool isOnVehicle =
        client && client->IsSimulatedHere() ? FindVehicleBelow(*client) != nullptr : Length3(mLead) > 0;
    state.mSecondFlags =
        Bit(isOnVehicle, SecondOnVehicle) | Bit(mFlags.mIsInMarkup, SecondInMarkup) |
        Bit(mFlags.mHasSecondAppearance, SecondSecondAppearance) | Bit(mFlags.mIsDownAndOut, SecondDownAndOut) |
        Bit(mFlags.mHasLowVisibility, SecondLowVisibility) | Bit(mFlags.mCarriesFlag, SecondCarriesFlag) |
        Bit(mFlags.mParts > 0, SecondCarriesPart) | Bit(IsDown(), SecondMayRise) |
        Bit(!IsFinishable(), SecondUnfinishable) | Bit(mIsSearched, SecondSearched);
    state.mAlertness = mAlertness;
    for (const PlayerInfo *player : GetPlayerInfos())
    {
        const bool knows =
            gCharacterHooks.mKnowsCharacter && gCharacterHooks.mKnowsCharacter(*this, player->GetCharacter());
        SetPlayerFlag(state, knows, player->GetId());
        const f32 doubt = gCharacterHooks.mGetDoubt ? gCharacterHooks.mGetDoubt(*this, player->GetCharacter()) : 1;
        SetPlayerScale(state, doubt * 100, player->GetId());
    }
    state.mRiding = mRiding;
    state.mPosture = static_cast<u32>(mPosture);
    state.mMaximumHealth = GetMaximumHealth();
    state.mReviver = mRevive.mReviver;
    state.mDownTimeLeft = mPosture == Posture::Down ? mDowned.mDownTimer : 0;
    state.mTurret = mTurret;
    state.mReviveTimeLeft = mRevive.mTimeLeft;
    state.mReviveDuration = mRevive.mDuration;
    state.mCarrier = mCarrier;
    return state;
}

f32 ActorClient::GetDoubt(EntityId player) const
{
    constexpr f32 kRounding = 0.01f; // of values packed for other machines
    const u32 index = GetFriendPlace(player);
    const f32 doubt = index < std::size(mDoubts) ? mDoubts[index] : 1;
    return doubt < kRounding ? 0 : doubt > 1 - kRounding ? 1 : doubt;
}

/// Returns how far a character can go on that way: over the level's ground, up to the first obstacle. Returns zero if
/// it falls, climbs or stands on something that moves.
static Vector3 FindFreeWay(const Vector3 &from, const Vector3 &way)
{
    constexpr f32 kStep = 0.5f, kChest = 1, kHalfWidth = 0.4f; // metres
    const Vector3 ground = FindGroundBelow(from + kWorldUp * kStep);
    Vector3 direction = {way.x, 0, way.z};
    f32 length = NormaliseVector3(direction);
    if (length < 0.01f || std::fabs(ground.y - from.y) > kStep / 2)
    {
        return {};
    }
    constexpr u16 kPeople[] = {kActorClass};
    RayHit wall;
    if (CastRay({.mStart = from + kWorldUp * kChest, .mDirection = direction, .mLength = length + kHalfWidth},
                wall,
                {.mExcludedKinds = {kPeople, 1}}))
    {
        length = std::max(wall.mDistance - kHalfWidth, 0.0f);
    }
    // Stairs are as steep as 45 degrees.
    const f32 highest = kStep + length;
    Vector3 end = from + direction * length;
    end.y = FindGroundBelow(end + kWorldUp * highest, 2 * highest).y;
    return std::fabs(end.y - ground.y) < highest ? end - ground : Vector3();
}

const PhysicalObjectClient *FindVehicleBelow(const ActorClient &character)
{
    if (character.IsSimulatedHere())
    {
        const PhysicalObjectClient *below = FindPhysicalObjectClient(FindBodyCarrier(character.GetPhysicsComponent()));
        return below && below->IsDrivenObject() ? below : nullptr;
    }
    const PhysicalObjectClient *nearest = nullptr;
    f32 shortest = 10; // metres
    for (const PhysicalObjectClient *object : GetPhysicalObjectClients())
    {
        const f32 distance = Length3(object->GetPosition() - character.GetPosition());
        if (character.mFlags.mIsOnVehicle && object->IsDrivenObject() && distance < shortest)
        {
            shortest = distance;
            nearest = object;
        }
    }
    return nearest;
}

bool ActorClient::IsOutOfTouch() const
{
    const f32 hostSilence = gCharacterHooks.mGetHostSilence ? gCharacterHooks.mGetHostSilence() : 0;
    return !IsSimulatedHere() && (mFlags.mIsSilent || hostSilence > kLongestSilence);
}

/// Ignores values that this machine itself controls: the host's are a tick old.
void ActorClient::ApplyActorState(const ActorState &told, f32 time)
{
    constexpr f32 kLag = 1; // seconds that its health may lag behind its death or resurrection
    const bool isRemote = !IsSimulatedHere();
    ActorState state = told;
    if (state.mHealth <= 0 && !FindEntityHalf() && gFrameTimer.mGameClock - mRisingTime < kLag)
    {
        state.mHealth = 1;
    }
    mMaximumHealth = state.mMaximumHealth;
    mFlags.mIsOnVehicle = state.mSecondFlags & SecondOnVehicle;
    // Riders must be shown as late as the vehicle, or they would appear in front of it.
    const PhysicalObjectClient *vehicle = isRemote && GetInterpolator() ? FindVehicleBelow(*this) : nullptr;
    if (isRemote && GetInterpolator())
    {
        const bool stops = static_cast<SpeedClass>(state.mSpeedClass & 3) == SpeedClass::Idle;
        GetInterpolator()->RunAhead(vehicle || IsMovedByMove() ? nullptr : FindFreeWay, stops);
    }
    ApplyBasicClassState(state, time, isRemote);
    if (GetInterpolator())
    {
        GetInterpolator()->DriveOn(vehicle ? Length3(vehicle->GetVelocity()) : 0);
    }
    SetStatusEffect(state.mStatusEffect);
    if (isRemote)
    {
        mLookDirection = UnpackAngles(state.mAim);
        mMoveDirection = UnpackAngles(state.mMove);
        SetSpeedClass(static_cast<SpeedClass>(state.mSpeedClass & 3));
        mStance = static_cast<Stance>(state.mStance & 15);
    }
    // The entity half decides who goes down and gets up again.
    const auto posture = static_cast<Posture>(state.mPosture & 3);
    if (isRemote || (!FindEntityHalf() && (posture == Posture::Down) != (mPosture == Posture::Down)))
    {
        FollowPosture(posture);
    }
    if (isRemote || !mFlags.mIsPlayerControlled) // an AI decides in the entity half
    {
        mFlags.mAimsThroughSight = state.mFirstFlags & FirstAimsThroughSight;
        mFlags.mUsesBinoculars = state.mFirstFlags & FirstBinoculars;
    }
    mFlags.mIsSilent = mPlayer != kNoEntity && !(state.mFirstFlags & FirstIsHeard);
    mFlags.mIsTaken = state.mFirstFlags & FirstTaken;
    SetSecondAppearance(state.mSecondFlags & SecondSecondAppearance);
    SetCarriesFlag(state.mSecondFlags & SecondCarriesFlag);
    mFlags.mCarriesPart = state.mSecondFlags & SecondCarriesPart;
    mFlags.mMayRise = state.mSecondFlags & SecondMayRise;
    mFlags.mIsFinishable = !(state.mSecondFlags & SecondUnfinishable);
    mIsSearched = mIsSearched || (state.mSecondFlags & SecondSearched); // the searcher's machine knows first
    for (u32 player = 0; player < 4; ++player)
    {
        mFlags.mIsAwareOfPlayer[player] = state.mSecondFlags & kAwareBits[player];
        mDoubts[player] = state.mAwareness[player];
    }
    mAlertness = state.mAlertness & 3;
    mRiding = state.mRiding & RidesAnywhere;
    mReviver = state.mReviver;
    mReviveTimeLeft = state.mReviveTimeLeft;
    mReviveDuration = state.mReviveDuration;
    mDownTimeLeft = state.mDownTimeLeft;
    mCarrier = state.mCarrier;
    mHostsTurret = state.mTurret;
    if (IsAlive() && mFlags.mHasHadKillingReaction && mPlayer == kNoEntity && !FindEntityHalf() &&
        gFrameTimer.mGameClock - mDeathTime > kLag)
    {
        ResetRecoveryState(); // it rose while the connection was down
        if (IsRagdoll())
        {
            LeaveRagdoll(state.mPosition, MatrixFromQuaternion(state.mRotation));
        }
    }
    if (!IsAlive() && mAnimationController && !mFlags.mHasHadKillingReaction)
    {
        BeginDeath(nullptr); // it died before this half was created
    }
}

// Records from the player's machine

/// Adds checksums of this machine's data, which the host compares with its own.
static void AddDataCheck(CharacterStateRecord &record)
{
    constexpr u32 kLevelCheckFrames = 100;
    const BlueprintSample sample = TakeBlueprintSample();
    record.mCheckCategory = sample.mCategory;
    record.mCheckEntry = sample.mBlueprint;
    record.mCheckValue = sample.mChecksum;
    record.mLevelCheck = gFrameTimer.mFrameCounter % kLevelCheckFrames == 0 ? CharacterStateRecord::SameLevel
                                                                            : CharacterStateRecord::NotAsked;
}

bool HasSameData(const CharacterStateRecord &record)
{
    return record.mLevelCheck != CharacterStateRecord::OtherLevel &&
           record.mCheckValue == GetBlueprintChecksum(record.mCheckCategory, record.mCheckEntry);
}

CharacterStateRecord ActorClient::BuildPlayerState() const
{
    // Sends the body's position: the drawn one lags, and would pull the body back each frame.
    const PhysicsComponent *body = GetPhysicsComponent();
    CharacterStateRecord record;
    record.mLookDirection = mLookDirection;
    record.mVelocity = GetVelocity();
    record.mPosition = body ? body->GetPhysicsBodyPosition() : GetPosition();
    record.mOrientation = QuaternionFromMatrix3(body ? body->GetPhysicsBodyOrientation() : GetOrientation());
    record.mSpeedClass = static_cast<u32>(mSpeedClass);
    record.mStance = static_cast<u32>(GetCharacterStance());
    record.mAimsThroughSight = mFlags.mAimsThroughSight;
    record.mIsPlayerControlled = mFlags.mIsPlayerControlled;
    record.mIsCrouched = mPosture == Posture::Crouch;
    record.mIsProne = mPosture == Posture::Prone;
    record.mIsDowned = mPosture == Posture::Down;
    record.mUsesBinoculars = mFlags.mUsesBinoculars;
    record.mIsTaken = mFlags.mIsTaken;
    record.mPlacings = mPlacings;
    if (!IsHost() && IsAdversarialGame())
    {
        AddDataCheck(record);
    }
    return record;
}

void Actor::HoldWherePut()
{
    ++mPlacings;
    mLastStateTime = mStateReceivedTime = gFrameTimer.mGameClock;
    mFlags.mHasReceivedState = false;
    mStateVelocity = {};
}

void Actor::Teleport(const Vector3 &position, const Quaternion &rotation)
{
    SetTransform(position, MatrixFromQuaternion(rotation), false);
    HoldWherePut();
    // His machine takes the number: it may have created its half after this, and would count once too often.
    const PlacingPayload placing{{position, rotation}, mPlacings};
    SendToClientObjects(*this, CreateEntityMessage(MessageId::ObjectTeleported, placing, GetClassId()));
}

/// Returns true if he could have got there by himself: at a sprint, with a vehicle or in a fall.
static bool CouldHaveGotTo(Actor &character, const CharacterStateRecord &record, f32 time)
{
    constexpr f32 kSprint = 7.5f, kJump = 1.2f; // metres a second; of the speed
    constexpr f32 kCorrection = 0.7f;           // seconds of running
    f32 speed = kSprint;
    for (const Vehicle *vehicle : GetVehicles())
    {
        speed = std::fmax(speed, kSprint + Length3(vehicle->GetVelocity())); // he may be on it, or jump off
    }
    const f32 seconds = time - character.mLastStateTime;
    const bool isPut = !character.mFlags.mHasReceivedState;
    Vector3 way = record.mPosition - (isPut ? character.GetPosition() : character.mToldPosition);
    way.y = std::fmin(way.y, 0.0f); // he may fall
    // The host lets him go on at this velocity until the next record.
    const Vector3 velocity = {record.mVelocity.x, std::fmin(record.mVelocity.y, 0.0f), record.mVelocity.z};
    const bool isPossible = Length3(velocity) <= speed * kJump &&
                            TakeTime(character.mWayTime, Length3(way) / speed, time, seconds + kCorrection);
    return Believe(character.mPlayer, isPossible || isPut) && isPossible;
}

/// Returns true below the ground and within walls. Surfaces have only one side, and the next one above is seen from
/// behind. isVaulting: his legs may be in a wall.
static bool IsInGround(const Vector3 &feet, bool isVaulting)
{
    constexpr f32 kKnees = 0.4f, kChest = 1.5f, kFar = 100, kSame = 0.01f; // metres
    RayQuery query{.mStart = feet + kWorldUp * (isVaulting ? kChest : kKnees), .mDirection = kWorldUp, .mLength = kFar};
    RayHit front, any;
    const bool hitsFront = RayTestStaticWorld(query, front);
    query.mHitsBackFaces = true;
    return RayTestStaticWorld(query, any) && (!hitsFront || any.mDistance < front.mDistance - kSame);
}

void Actor::ApplyCharacterStateRecord(const CharacterStateRecord &record, f32 time)
{
    if (GetLevelState() != LevelState::Play || mFlags.mIsHostSteered)
    {
        return;
    }
    // Records can arrive out of order, or from before his machine has heard where he is now.
    if (!IsPlayerCharacter(GetId()) &&
        (record.mPlacings != mPlacings || time < mLastStateTime || !CouldHaveGotTo(*this, record, time)))
    {
        return;
    }
    const ActorClient *client = FindClient();
    const bool isVaulting = client && client->GetCurrentMoveKind() == MoveKind::Vault;
    // In matches nobody may hide there. Friends' lorries may be elsewhere on their machines.
    if (IsAdversarialGame() && !IsPlayerCharacter(GetId()) && IsInGround(record.mPosition, isVaulting))
    {
        return;
    }
    if (constexpr f32 kSilence = 0.3f; time - mLastStateTime > kSilence)
    {
        mSilence = {GetPosition(), record.mPosition, mLastStateTime, time};
    }
    const auto clamp = [](f32 value) { return std::clamp(value, -1.0f, 1.0f); };
    mLookDirection = {clamp(record.mLookDirection.x), clamp(record.mLookDirection.y), clamp(record.mLookDirection.z)};
    // A character that this machine simulates is there already.
    if (!client || !client->IsSimulatedHere())
    {
        SetVelocity(record.mVelocity);
        SetPosition(record.mPosition);
        // Players always stand upright. Nobody could see or hit a modified program's that is upside down in the ground.
        const Matrix3 turn = MatrixFromQuaternion(NormalisedQuaternion(record.mOrientation));
        if (Dot3(ToWorld(turn, kWorldUp), kWorldUp) > 0.9f)
        {
            SetOrientation(turn);
        }
    }
    Vector3 direction = record.mVelocity;
    if (NormaliseVector3(direction) > 0)
    {
        mMoveDirection = direction;
    }
    mSpeedClass = static_cast<SpeedClass>(record.mSpeedClass & 3);
    mStance = static_cast<Stance>(record.mStance & 15);
    // Only this half decides who goes down and gets up again.
    if (mPosture != Posture::Down && !record.mIsDowned)
    {
        SetActorConditionState(record.mIsCrouched ? Posture::Crouch
                               : record.mIsProne  ? Posture::Prone
                                                  : Posture::Stand);
    }
    mFlags.mAimsThroughSight = record.mAimsThroughSight != 0;
    mFlags.mHasReceivedState = true;
    mToldPosition = record.mPosition;
    mLastStateTime = time;
    mStateReceivedTime = gFrameTimer.mGameClock; // later than `time`, by his connection's delay
    mStateVelocity = record.mVelocity;
    mFlags.mUsesBinoculars = record.mUsesBinoculars != 0;
    mFlags.mIsPlayerDriven = record.mIsPlayerControlled != 0;
    mFlags.mIsTaken = record.mIsTaken != 0;
}

/// Keeps a guest's character moving between his records, which come ten times a second. On the ground a body stops each
/// frame, so he would be seen to jerk.
void Actor::GoOnAsLastTold()
{
    constexpr f32 kLongest = 0.3f; // seconds
    const ActorClient *client = FindClient();
    PhysicsComponent *body = GetPhysicsComponent();
    const bool isGuests = mPlayer != kNoEntity && !mFlags.mIsHostSteered && !(client && client->IsSimulatedHere());
    if (isGuests && body && body->HasLanded() && gFrameTimer.mGameClock < mStateReceivedTime + kLongest)
    {
        SetVelocity(mStateVelocity);
    }
}

Span<const Vector3> Actor::RememberAimPoint()
{
    mAimPoints[static_cast<u32>(gFrameTimer.mGameClock * 10) % std::size(mAimPoints)] = GetAimPoint();
    return mAimPoints;
}

// Packing for the network

static constexpr u32 kCheckWords = LevelProgress::kDigestSize / sizeof(u32);

static void WriteLevelCheckValue(BitWriter &writer)
{
    u32 words[kCheckWords];
    __builtin_memcpy(words, gLevelProgress.mDigest, sizeof(words));
    for (const u32 word : words)
    {
        writer.PackBits(word, 32);
    }
}

static bool ReadCheckValueMatches(BitReader &reader)
{
    u32 words[kCheckWords];
    for (u32 &word : words)
    {
        word = reader.ReadBits(32);
    }
    return __builtin_memcmp(words, gLevelProgress.mDigest, sizeof(words)) == 0;
}

static void WritePlaceOnVehicle(BitWriter &writer, const PhysicalObjectClient *vehicle, const Vector3 &position)
{
    if (const PhysicsComponent *body = vehicle ? vehicle->GetPhysicsComponent() : nullptr)
    {
        const BodyPlace bed = GetPlaceForRiders(*body);
        writer.WriteBool(true);
        WriteEntityIdBits(writer, vehicle->GetId());
        WritePackedPosition(writer, ToLocal(bed.mOrientation, position - bed.mPosition));
    }
}

/// Reads the position relative to a vehicle, if he stands on one. Returns false if the message is cut off.
static bool ReadPlaceOnVehicle(BitReader &reader, Vector3 &inOutPosition)
{
    constexpr f32 kFarthest = 10; // metres; nobody stands on it beyond
    if (!reader.ReadBool())
    {
        return true;
    }
    const PhysicalObjectClient *vehicle = FindPhysicalObjectClient(ReadEntityIdBits(reader));
    const PhysicsComponent *body = vehicle && vehicle->IsDrivenObject() ? vehicle->GetPhysicsComponent() : nullptr;
    const Vector3 place = ReadPackedPosition(reader);
    if (!reader.HasFailed() && body && Length3(place) < kFarthest)
    {
        const BodyPlace bed = GetPlaceForRiders(*body);
        inOutPosition = bed.mPosition + ToWorld(bed.mOrientation, place);
    }
    return !reader.HasFailed();
}

EntityMessage *CreateCharacterStateMessage(const CharacterStateRecord &record, const PhysicalObjectClient *vehicle)
{
    if (!IsAdversarialGame() && !vehicle)
    {
        return CreateEntityMessage(MessageId::PlayerState, record, kActorClass);
    }
    u8 buffer[2 * sizeof(CharacterStateRecord)];
    BitWriter writer(buffer);
    WriteDirectionBits(writer, record.mLookDirection);
    WritePackedVector3(writer, record.mVelocity);
    WritePackedPosition(writer, record.mPosition);
    WriteQuaternion32(writer, record.mOrientation);
    writer.PackBits(record.mSpeedClass, 2);
    writer.PackBits(record.mStance, 4);
    for (const auto flag : kRecordFlags)
    {
        writer.WriteBool(record.*flag != 0);
    }
    writer.PackBits(record.mPlacings, 3);
    writer.PackBits(record.mCheckCategory, 8);
    writer.PackBits(record.mCheckEntry, 8);
    writer.PackBits(record.mCheckValue, 32);
    writer.WriteBool(record.mLevelCheck != CharacterStateRecord::NotAsked);
    if (record.mLevelCheck != CharacterStateRecord::NotAsked)
    {
        WriteLevelCheckValue(writer);
    }
    WritePlaceOnVehicle(writer, vehicle, record.mPosition);
    const Span<const u8> bytes = writer.GetBitStreamBytes();
    EntityMessage *message = CreateEntityMessage(MessageId::PackedPlayerState, bytes.mCount, kActorClass);
    if (message)
    {
        __builtin_memcpy(message->mPayload, bytes.mData, bytes.mCount);
    }
    return message;
}

bool ReadCharacterStateMessage(const EntityMessage &message, CharacterStateRecord &outRecord, Vector3 *outLead)
{
    CharacterStateRecord &record = outRecord;
    Vector3 unused;
    Vector3 &lead = outLead ? *outLead : unused;
    lead = {};
    if (message.mId == MessageId::PlayerState)
    {
        if (message.mPayloadSize != sizeof(record))
        {
            return false;
        }
        __builtin_memcpy(&record, message.mPayload, sizeof(record));
        const Quaternion &turn = record.mOrientation;
        return IsFinite(record.mLookDirection) && IsFinite(record.mVelocity) && IsFinite(record.mPosition) &&
               std::isfinite(turn.x + turn.y + turn.z + turn.w) && DotQuaternion(turn, turn) > 0.01f;
    }
    BitReader reader(message.mPayload, message.mPayloadSize);
    record.mLookDirection = ReadDirectionBits(reader);
    record.mVelocity = ReadPackedVector3(reader);
    record.mPosition = ReadPackedPosition(reader);
    record.mOrientation = ReadQuaternion32(reader);
    record.mSpeedClass = reader.ReadBits(2);
    record.mStance = reader.ReadBits(4);
    for (const auto flag : kRecordFlags)
    {
        record.*flag = reader.ReadBool();
    }
    record.mPlacings = reader.ReadBits(3);
    record.mCheckCategory = reader.ReadBits(8);
    record.mCheckEntry = reader.ReadBits(8);
    record.mCheckValue = reader.ReadBits(32);
    record.mLevelCheck = CharacterStateRecord::NotAsked;
    if (reader.ReadBool())
    {
        record.mLevelCheck =
            ReadCheckValueMatches(reader) ? CharacterStateRecord::SameLevel : CharacterStateRecord::OtherLevel;
    }
    const Vector3 told = record.mPosition;
    if (reader.HasFailed() || !ReadPlaceOnVehicle(reader, record.mPosition))
    {
        return false;
    }
    lead = record.mPosition - told;
    return true;
}
}
