#include "core/maths/quaternion.h"
#include "core/time/frame_timer.h"
#include "game/characters/actor_client.h"
#include "game/moves/moves/moves_list.h"
#include "game/moves/player/player_controller.h"
#include "physics/physics_component.h"

#include <cmath>

namespace Kovra
{
// Attributes of the move set.
static constexpr NameHash kRunIn = HashName("CoverRunIn"), kWalkIn = HashName("CoverWalkIn");
static constexpr NameHash kCrouchedIn = HashName("CoverCrouchedIn"), kBackIn = HashName("CoverBackIn");
static constexpr NameHash kReturnOver = HashName("CoverReturnOver");
static constexpr NameHash kReturnLeft = HashName("CoverReturnLeft"), kReturnRight = HashName("CoverReturnRight");
static constexpr NameHash kOut = HashName("CoverOut");
static constexpr NameHash kEmergeOver = HashName("CoverEmergeOver");
static constexpr NameHash kEmergeLeft = HashName("CoverEmergeLeft"), kEmergeRight = HashName("CoverEmergeRight");
static constexpr NameHash kStopLeft = HashName("CoverStopLeft"), kStopRight = HashName("CoverStopRight");

static Quaternion FaceTowards(const Vector3 &direction)
{
    return QuaternionFromMatrix3(MatrixFromDirection(direction));
}

static bool StandStill(Vector3 &outDirection, SpeedClass &outSpeedClass)
{
    outDirection = {};
    outSpeedClass = SpeedClass::Idle;
    return true;
}

/// Checks that the place is near him and the direction level: requests come from other machines too.
static bool IsSound(const MoveRequestView &view, const LocomotionMoveRequest &request, const ActorClient &character)
{
    constexpr f32 kFarthest = 5;       // metres
    constexpr f32 kInexactness = 0.1f; // of a unit vector's length
    return view && request.mDirection.y == 0 && std::fabs(Length3(request.mDirection) - 1) < kInexactness &&
           Length3(request.mPosition - character.GetPosition()) < kFarthest;
}

// Into cover

Stance EnterCoverMove::GetStance() const
{
    return mHasArrived ? GetCharacter().GetCharacterStance(true) : Stance::EnteringCover;
}

bool EnterCoverMove::GetMoveDirection(Vector3 &outDirection, SpeedClass &outSpeedClass) const
{
    return StandStill(outDirection, outSpeedClass);
}

bool EnterCoverMove::Begin(const MoveRequestView &view)
{
    constexpr f32 kFar = 1;          // metres, at which he runs in
    constexpr f32 kTurnPart = 0.45f; // of the clip
    constexpr f32 kWayPart = 0.8f;
    const auto request = ReadMoveRequest<LocomotionMoveRequest>(view);
    const ActorClient &character = GetCharacter();
    if (!IsSound(view, request, character))
    {
        return false;
    }
    mCanExitEarly = true;
    mStateValue = 0; // he may look round
    mHasArrived = mIsCalledOff = false;
    const Stance stance = character.GetCharacterStance(true);
    const bool isReturning = IsCoverStance(stance);
    mKind = isReturning ? MoveKind::CoverToCover : MoveKind::EnterCover;
    const bool isFar =
        character.GetSpeedClass() >= SpeedClass::Medium || Length3(request.mPosition - character.GetPosition()) > kFar;
    const NameHash attribute = stance == Stance::EmergedLeft                         ? kReturnLeft
                               : stance == Stance::EmergedRight                      ? kReturnRight
                               : isReturning                                         ? kReturnOver
                               : Dot3(request.mDirection, character.GetFacing()) > 0 ? kBackIn
                               : isFar && character.IsStanding()                     ? kRunIn
                               : character.IsStanding()                              ? kWalkIn
                                                                                     : kCrouchedIn;
    if (!FindMoveAnimation(attribute))
    {
        return false;
    }
    SetMoveAnimationBlend(0.1f, 0.15f, true);
    const f32 length = mAnimation.GetDuration();
    mOrientation.Aim(FaceTowards(request.mDirection), length * kTurnPart, PathKind::Straight);
    mPosition.Aim(request.mPosition, length * kWayPart, PathKind::Straight);
    AttachMoveOrientationTarget();
    AttachMovePositionTarget();
    return GameMove::Begin(view);
}

Move *EnterCoverMove::Update()
{
    constexpr f32 kArrived = 0.5f; // of the clip
    ActorClient &character = GetCharacter();
    const PlayerController *controller = character.GetPlayerController();
    mIsCalledOff = mIsCalledOff || (controller && controller->IsPressed(PlayerAction::Cover) &&
                                    GetBeginFrame() != gFrameTimer.mFrameCounter);
    if (!mHasArrived && !mIsCalledOff && mAnimation.GetProgress() > kArrived)
    {
        const Stance stance = character.GetCharacterStance(true);
        mHasArrived = true;
        // If he has looked round the end of a wall, he returns to that end.
        character.SetCharacterStance(stance == Stance::EmergedRight  ? Stance::AtRightEnd
                                     : stance == Stance::EmergedLeft ? Stance::AtLeftEnd
                                                                     : Stance::InCover);
    }
    return GameMove::Update();
}

/// Also true if the player has called it off.
bool EnterCoverMove::HasMoveInput() const
{
    return mIsCalledOff || (mHasArrived && (GameMove::HasMoveInput() || !GetCharacter().HasStance(true)));
}

// Out of cover

ExitCoverMove::ExitCoverMove(GameMoveManager &manager, NameHash id, MoveKind kind) : GameMove(manager, id, kind)
{
    mCanExitEarly = true;
    mStateValue = 0;
}

bool ExitCoverMove::GetMoveDirection(Vector3 &outDirection, SpeedClass &outSpeedClass) const
{
    StandStill(outDirection, outSpeedClass);
    return !mHasPassedExit;
}

bool ExitCoverMove::Begin(const MoveRequestView &view)
{
    SetMoveAnimationBlend(0.15f, 0.2f, true);
    if (!FindMoveAnimation(kOut) || !GameMove::Begin(view))
    {
        TakeRequestedPosture();
        return false;
    }
    return true;
}

bool ExitCoverMove::HasMoveInput() const
{
    return GameMove::HasMoveInput() || GetCharacter().mPostureRequest != Posture::None;
}

void ExitCoverMove::TakeRequestedPosture()
{
    ActorClient &character = GetCharacter();
    const Posture posture = character.mPostureRequest;
    if (character.IsControlledByPlayer() && posture != Posture::None)
    {
        character.mPostureRequest = Posture::None;
        character.SetCharacterPosture(posture, false);
    }
}

void ExitCoverMove::Finish()
{
    GameMove::Finish();
    TakeRequestedPosture();
}

// Leaning out to shoot

Stance CoverEmergeMove::GetStance() const
{
    return mIsOut ? GetCharacter().GetCharacterStance(true) : Stance::Emerging;
}

bool CoverEmergeMove::GetMoveDirection(Vector3 &outDirection, SpeedClass &outSpeedClass) const
{
    return StandStill(outDirection, outSpeedClass);
}

bool CoverEmergeMove::Begin(const MoveRequestView &view)
{
    constexpr f32 kWayPart = 0.8f; // of the clip
    const auto request = ReadMoveRequest<LocomotionMoveRequest>(view);
    const ActorClient &character = GetCharacter();
    if (!IsSound(view, request, character))
    {
        return false;
    }
    // Round the end of a wall he steps aside, over it only back a little.
    constexpr f32 kAside = 0.3f;
    const Vector3 right = MatrixFromDirection(request.mDirection).GetRight();
    const f32 aside = Dot3(request.mPosition - character.GetPosition(), right);
    mGoal = aside > kAside ? Stance::EmergedRight : aside < -kAside ? Stance::EmergedLeft : Stance::EmergedOver;
    mIsOut = false;
    mStateValue = 0;
    if (!FindMoveAnimation(mGoal == Stance::EmergedRight  ? kEmergeRight
                           : mGoal == Stance::EmergedLeft ? kEmergeLeft
                                                          : kEmergeOver))
    {
        return false;
    }
    SetMoveAnimationBlend(0.15f, 0.1f, true);
    const f32 length = mAnimation.GetDuration();
    mOrientation.Aim(FaceTowards(request.mDirection), length * kWayPart, PathKind::Straight);
    mPosition.Aim(request.mPosition, length * kWayPart, PathKind::Straight);
    AttachMoveOrientationTarget();
    AttachMovePositionTarget();
    return GameMove::Begin(view);
}

Move *CoverEmergeMove::Update()
{
    constexpr f32 kOutAfter = 0.275f; // of the clip
    ActorClient &character = GetCharacter();
    if (!mIsOut && mAnimation.GetProgress() > kOutAfter)
    {
        mIsOut = true;
        if (character.HasStance(true))
        {
            character.SetCharacterStance(mGoal);
        }
    }
    return GameMove::Update();
}

// Along the wall

Stance CoverCornerTurnMove::GetStance() const
{
    return GetCharacter().GetCharacterStance(true);
}

bool CoverCornerTurnMove::GetMoveDirection(Vector3 &outDirection, SpeedClass &outSpeedClass) const
{
    const Vector3 way = mCorner - mManager.mMotion.mBegin.mPosition;
    const Vector3 side = GetCharacter().GetOrientation().GetRight();
    outDirection = Dot3(side, way) < 0 ? -side : side;
    outSpeedClass = SpeedClass::Slow;
    return true;
}

bool CoverCornerTurnMove::Begin(const MoveRequestView &view)
{
    constexpr f32 kTurnSpeed = 3, kSlideSpeed = 1.7f; // metres a second
    constexpr f32 kAcross = 0.1f;                     // cosine
    const auto request = ReadMoveRequest<LocomotionMoveRequest>(view);
    const ActorClient &character = GetCharacter();
    if (!IsSound(view, request, character))
    {
        return false;
    }
    mCorner = request.mPosition;
    mSpeed = std::fabs(Dot3(request.mDirection, character.GetFacing())) < kAcross ? kSlideSpeed : kTurnSpeed;
    mHasArrived = false;
    mStateValue = 0;
    mOrientation.Aim(
        FaceTowards(request.mDirection), Length3(mCorner - character.GetPosition()) / mSpeed, PathKind::Straight);
    AttachMoveOrientationTarget();
    mPositionMode = PositionMode::Place; // the steps below say where
    return GameMove::Begin(view);
}

Move *CoverCornerTurnMove::Update()
{
    Move *next = GameMove::Update();
    const f32 time = gFrameTimer.mScaledFrameTime;
    if (next == this && !mHasArrived && time > 0)
    {
        MotionRecord &motion = mManager.mMotion;
        Vector3 way = mCorner - motion.mPlace.mPosition;
        const f32 left = NormaliseVector3(way);
        mHasArrived = left <= mSpeed * time;
        motion.ApplyMotionPosition(time, mHasArrived ? mCorner : motion.mPlace.mPosition + way * (mSpeed * time));
    }
    return next;
}

bool CoverCornerTurnMove::IsFinished()
{
    return mHasArrived && GameMove::IsFinished();
}

Stance CoverStopAtEndMove::GetStance() const
{
    return GetCharacter().GetCharacterStance(true);
}

/// The clip goes one metre. It ends when he has arrived.
bool CoverStopAtEndMove::Begin(const MoveRequestView &view)
{
    constexpr f32 kMostBlend = 0.2f, kBlendPart = 0.4f;
    const auto request = ReadMoveRequest<LocomotionMoveRequest>(view);
    const ActorClient &character = GetCharacter();
    const Stance stance = character.GetCharacterStance(true);
    const bool isLeft = stance == Stance::FacingLeft || stance == Stance::AtLeftEnd;
    if (!IsSound(view, request, character) || !FindMoveAnimation(isLeft ? kStopLeft : kStopRight))
    {
        return false;
    }
    mStateValue = 0;
    mAnimation.mRangeEnd = std::fmin(Length3(request.mPosition - character.GetPosition()), 1);
    const f32 time = mAnimation.GetDuration();
    const f32 blend = std::fmin(kBlendPart * time, kMostBlend);
    SetMoveAnimationBlend(blend, blend, true);
    mPosition.Aim(request.mPosition, time, PathKind::Straight);
    AttachMovePositionTarget();
    return GameMove::Begin(view);
}
}
