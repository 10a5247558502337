#include "animation/clip_tags.h"
#include "core/maths/heading_smoother.h"
#include "core/maths/scalar.h"
#include "game/cameras/shakes/camera_shakes.h"
#include "game/characters/actor_client.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/move_clips.h"
#include "game/moves/moves/moves_list.h"

#include <cmath>

namespace Kovra
{
static constexpr f32 kSameWay = 0.7f; // cosine

// Attributes of the move set.
static constexpr NameHash kProneFromDown = HashName("ProneFromDown");
static constexpr NameHash kProneFromCrouch = HashName("ProneFromCrouch");
static constexpr NameHash kProneFromStand = HashName("ProneFromStand");
static constexpr NameHash kDiveFromCrouch = HashName("DiveFromCrouch");
static constexpr NameHash kProneTurnLeft = HashName("ProneTurnLeft"), kProneTurnRight = HashName("ProneTurnRight");
static constexpr NameHash kDiveWalking = HashName("DiveWalking"), kDiveRunning = HashName("DiveRunning");

StanceMove::StanceMove(GameMoveManager &manager, NameHash id, MoveKind kind) : GameMove(manager, id, kind)
{
    mStateValue = 4;
    mCanExitEarly = true;
    mIsFree = kind == MoveKind::ToStand || kind == MoveKind::ToCrouch || kind == MoveKind::ToProne;
    mAnimation.mStopsWithBlend = true;
}

bool StanceMove::IsRunningTowards(const Vector3 &direction) const
{
    const ActorClient &character = GetCharacter();
    return character.GetSpeedClass() != SpeedClass::Idle &&
           Dot3(Normalised(character.GetVelocity()), direction) >= kSameWay;
}

bool StanceMove::GetMoveDirection(Vector3 &outDirection, SpeedClass &outSpeedClass) const
{
    GameMove::GetMoveDirection(outDirection, outSpeedClass);
    if (!(outDirection == Vector3()))
    {
        outSpeedClass = GetCharacter().GetSpeedClass();
    }
    return !mHasPassedExit;
}

Move *StanceMove::Update()
{
    Move *next = GameMove::Update();
    if (!mPosition.mIsUsed) // else the move leads him somewhere
    {
        TakeOwnerPlace();
    }
    return next;
}

/// Returns the posture that he leaves. Other machines may see the move begin before they hear of the new posture.
static Posture GetPostureToLeave(const ActorClient &character, Posture wanted)
{
    return character.GetPosture() == wanted ? character.GetPreviousPosture() : character.GetPosture();
}

bool ToStandMove::Begin(const MoveRequestView &view)
{
    const auto request = ReadMoveRequest<LocomotionMoveRequest>(view);
    const ActorClient &character = GetCharacter();
    const Posture before = GetPostureToLeave(character, Posture::Stand);
    const bool isRunning = character.GetSpeedClass() == SpeedClass::Medium && IsRunningTowards(request.mProbeDirection);
    const NameHash attribute =
        request.mAnimation          ? request.mAnimation
        : before == Posture::Crouch ? (isRunning ? MoveClip::kStandFromCrouchRunning : MoveClip::kStandFromCrouch)
        : before == Posture::Prone  ? (isRunning ? MoveClip::kStandFromProneRunning : MoveClip::kStandFromProne)
                                    : 0;
    SetMoveAnimationBlend(before == Posture::Prone ? 0.3f : 0.2f, before == Posture::Prone ? 0.3f : 0.1f, true);
    return FindMoveAnimation(attribute) && GameMove::Begin(view);
}

bool ToCrouchMove::Begin(const MoveRequestView &view)
{
    const auto request = ReadMoveRequest<LocomotionMoveRequest>(view);
    ActorClient &character = GetCharacter();
    const Posture before = GetPostureToLeave(character, Posture::Crouch);
    const bool isOnItsWay = IsRunningTowards(request.mProbeDirection);
    const bool isRunning = isOnItsWay && character.GetSpeedClass() == SpeedClass::Medium;
    const NameHash attribute =
        request.mAnimation         ? request.mAnimation
        : before == Posture::Prone ? (isRunning ? MoveClip::kCrouchFromProneRunning : MoveClip::kCrouchFromProne)
        : before == Posture::Stand ? (isOnItsWay ? MoveClip::kCrouchFromStandRunning : MoveClip::kCrouchFromStand)
                                   : MoveClip::kCrouchFromDown;
    const f32 blend = before == Posture::Stand ? 0.2f : 0.3f;
    SetMoveAnimationBlend(blend, blend, true);
    mAnimation.mReplacesStance = before == Posture::Stand || before == Posture::Prone;
    return FindMoveAnimation(attribute) && GameMove::Begin(view);
}

/// On the way down to prone, the crouch is cut short.
bool ToCrouchMove::HasMoveInput() const
{
    const ActorClient &character = GetCharacter();
    return character.mPostureRequest == Posture::Prone || StanceMove::HasMoveInput();
}

MovementTransitionMove::MovementTransitionMove(GameMoveManager &manager, NameHash id, MoveKind kind)
    : GameMove(manager, id, kind)
{
    mStateValue = 4;
    mLookLimit = kPi / 2;
    mCanExitEarly = true;
    mIsInterruptible = mIsFree = true;
    mAnimation.mReplacesStance = true;
}

bool MovementTransitionMove::Begin(const MoveRequestView &view)
{
    const auto request = ReadMoveRequest<TransitionMoveRequest>(view);
    constexpr u32 kSprint = static_cast<u32>(SpeedClass::Sprint);
    if (request.mClip == 0 || !std::isfinite(request.mHeading) || request.mParameters[0] > kSprint)
    {
        return false;
    }
    SetMoveAnimation(request.mClip);
    SetMoveAnimationBlend(0.15f, 0.15f, true);
    for (u32 i = 0; i < 5; ++i)
    {
        mAnimation.mParameters[i] = request.mParameters[i];
    }
    mAnimation.mHasParameters = true;
    mWantedClass = static_cast<SpeedClass>(request.mParameters[0]);
    const f32 facing = GetHeading(GetCharacter().GetOrientation().GetForward());
    mClipHeading = mHeading = facing + std::remainder(request.mHeading, 2 * kPi);
    return GameMove::Begin(view);
}

void MovementTransitionMove::Tick(f32 time)
{
    constexpr f32 kAside = 20 * kDegree; // from the clip's direction
    mIsInterruptible = mIsFree = !(mAnimation.GetTags() & ClipTag::StillBusy);
    if (const Vector3 &input = GetCharacter().mMoveInput; !(input == Vector3()))
    {
        const f32 aside = ClampValue(std::remainder(GetHeading(input) - mClipHeading, 2 * kPi), -kAside, kAside);
        const f32 turn = std::remainder(mClipHeading + aside - mHeading, 2 * kPi);
        mHeading += ClampValue(turn, -2 * kPi * time, 2 * kPi * time);
    }
    GameMove::Tick(time);
}

Move *MovementTransitionMove::Update()
{
    Move *next = GameMove::Update();
    TakeOwnerPlace();
    return next;
}

bool MovementTransitionMove::GetMoveDirection(Vector3 &outDirection, SpeedClass &outSpeedClass) const
{
    outDirection = {std::sin(mHeading), 0, std::cos(mHeading)};
    outSpeedClass = mWantedClass;
    return true;
}

/// Also true if an AI has changed its speed.
bool MovementTransitionMove::HasMoveInput() const
{
    const ActorClient &character = GetCharacter();
    return GameMove::HasMoveInput() || (character.mFlags.mIsAiDriven && character.GetSpeedClass() != mWantedClass);
}

/// Turns him with a clip if there is one.
bool ProneEdgeTurnMove::Begin(const MoveRequestView &view)
{
    constexpr f32 kFarthest = 2, kTime = 0.7f; // metres, seconds
    const auto request = ReadMoveRequest<LocomotionMoveRequest>(view);
    const ActorClient &character = GetCharacter();
    if (!view || !(Length3(request.mPosition - character.GetPosition()) < kFarthest) || request.mDirection == Vector3())
    {
        return false;
    }
    const bool turnsLeft = Dot3(request.mDirection, character.GetOrientation().GetRight()) < 0;
    mStateValue = 0;
    mAnimation.mClip = 0;
    const bool hasClip = FindMoveAnimation(turnsLeft ? kProneTurnLeft : kProneTurnRight);
    const f32 duration = hasClip ? mAnimation.GetDuration() : kTime;
    SetMoveAnimationBlend(0.1f, 0.1f, true);
    mPosition.Aim(request.mPosition, duration, PathKind::Straight);
    mOrientation.Aim(QuaternionFromMatrix3(MatrixFromDirection(request.mDirection)), duration, PathKind::Straight);
    AttachMovePositionTarget();
    AttachMoveOrientationTarget();
    return GameMove::Begin(view);
}

bool ToProneMove::Begin(const MoveRequestView &view)
{
    const auto request = ReadMoveRequest<LocomotionMoveRequest>(view);
    ActorClient &character = GetCharacter();
    const Posture before = GetPostureToLeave(character, Posture::Prone);
    const CharacterLocomotion *loco = character.GetLocomotion(); // null: another machine has probed
    const bool dives =
        request.mPosition == Vector3() && IsRunningTowards(request.mProbeDirection) && (!loco || loco->mCanDive);
    const bool isRunning = character.GetSpeedClass() >= SpeedClass::Medium;
    const NameHash attribute = request.mAnimation          ? request.mAnimation
                               : before == Posture::Stand  ? (!dives      ? kProneFromStand
                                                              : isRunning ? kDiveRunning
                                                                          : kDiveWalking)
                               : before == Posture::Crouch ? (dives && isRunning ? kDiveFromCrouch : kProneFromCrouch)
                                                           : kProneFromDown;
    SetMoveAnimationBlend(0.3f, 0.3f, true);
    mAnimation.mReplacesStance = true;
    if (!FindMoveAnimation(attribute))
    {
        return false;
    }
    if (!(request.mPosition == Vector3()))
    {
        constexpr f32 kPartOfClip = 0.2f;
        mPosition.Aim(request.mPosition, mAnimation.GetDuration() * kPartOfClip, PathKind::AddsClip);
        AttachMovePositionTarget();
    }
    if (character.mPostureRequest == Posture::Prone && character.IsControlledByPlayer())
    {
        character.mPostureRequest = Posture::None;
    }
    return GameMove::Begin(view);
}

/// Shakes the camera when he drops on to his chest.
void ToProneMove::ApplyOwnerStance(u32 tags)
{
    if (tags & ClipTag::Strikes && GetCharacter().IsControlledByPlayer())
    {
        StartCameraShake(kLieDownShake, GetCharacter().GetId());
    }
}
}
