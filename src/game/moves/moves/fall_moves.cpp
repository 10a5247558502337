#include "animation/character/clip_names.h"
#include "core/maths/scalar.h"
#include "core/time/frame_timer.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/actor_client.h"
#include "game/moves/move_clips.h"
#include "game/moves/moves/moves_list.h"
#include "resources/blueprints/blueprints.h"

#include <cmath>

namespace Kovra
{
/// The sender of the request has checked that he gets there.
bool JumpMove::Begin(const MoveRequestView &view)
{
    constexpr f32 kNear = 2, kFarthest = 15; // metres
    constexpr f32 kTurnTime = 0.1f, kMostBlend = 0.2f;
    const auto request = ReadMoveRequest<JumpMoveRequest>(view);
    const Vector3 way = request.mEnd - request.mStart;
    const NameHash clip =
        GetBlueprintInt(FindBlueprint(kClipSetCategory, CommonClips::kJump), CommonClips::kJumpClip, 0);
    if (clip == 0 || view.mSize < sizeof(request) || !(Length3(way) < kFarthest) ||
        !(Length3(request.mStart - GetCharacter().GetPosition()) < kNear))
    {
        return false;
    }
    SetMoveAnimation(clip);
    const f32 length = mAnimation.GetDuration();
    const f32 blend = std::fmin(Length3(way) * 0.08f * length, kMostBlend);
    SetMoveAnimationBlend(blend, blend, true);
    mPosition.Aim(request.mEnd, 0.7f * length, PathKind::Straight);
    mOrientation.Aim(
        QuaternionFromMatrix3(MatrixFromDirection(Normalised({way.x, 0, way.z}))), kTurnTime, PathKind::Straight);
    AttachMovePositionTarget();
    AttachMoveOrientationTarget();
    return GameMove::Begin(view);
}

/// Moves him in an arc over the gap.
bool JumpMove::GetPositionDelta(f32 time, Vector3 &outPosition)
{
    constexpr f32 kHeight = 0.2f; // of the distance
    const bool isOnTheWay = GameMove::GetPositionDelta(time, outPosition);
    const f32 part = mPosition.mDuration > 0 ? ClampToUnit(mPosition.mElapsed / mPosition.mDuration) : 1;
    outPosition += kWorldUp * (kHeight * Length3(mPosition.mTarget - mPosition.mStart) * 4 * part * (1 - part));
    return isOnTheWay;
}

bool FallMove::GetMoveDirection(Vector3 &outDirection, SpeedClass &outSpeedClass) const
{
    GameMove::GetMoveDirection(outDirection, outSpeedClass);
    outSpeedClass = outDirection == Vector3() ? SpeedClass::Idle : GetCharacter().GetSpeedClass();
    return true;
}

bool FallMove::Begin(const MoveRequestView &view)
{
    ActorClient &character = GetCharacter();
    if (!FindMoveAnimation(MoveClip::kFalling))
    {
        return false;
    }
    if (!character.IsSimulatedHere())
    {
        character.mFallStartHeight = mNotedHeight = character.GetPosition().y;
        mStillTime = 0;
    }
    if (character.IsProne())
    {
        character.SetCharacterPosture(Posture::Stand, true);
    }
    character.SetCharacterStance(Stance::None);
    SetMoveAnimationBlend(0.2f, 0.1f, true);
    mIsHolding = true; // until he lands
    return GameMove::Begin(view);
}

Move *FallMove::Update()
{
    constexpr f32 kStep = 0.5f; // metres: lifts are slower, and positions from other machines arrive in jerks
    const f32 height = GetCharacter().GetPosition().y;
    const bool isLower = height - mNotedHeight > kStep;
    mNotedHeight = isLower ? height : std::fmin(height, mNotedHeight);
    mStillTime = isLower ? 0 : mStillTime + gFrameTimer.mScaledFrameTime;
    Move *next = GameMove::Update();
    TakeOwnerPlace();
    return next;
}

bool FallMove::IsFinished()
{
    // Then the landing takes over, or nothing does. Only his own machine knows when he lands. It announces the landing,
    // unless he fell too far for one: then others notice that he no longer falls.
    constexpr f32 kLongestStill = 0.7f; // seconds
    const ActorClient &character = GetCharacter();
    const bool hasLanded = character.IsSimulatedHere() ? !character.IsAirborne() : mStillTime > kLongestStill;
    mIsHolding = mIsHolding && !hasLanded;
    return hasLanded;
}

ImpactMove::ImpactMove(GameMoveManager &manager, NameHash id, MoveKind kind) : GameMove(manager, id, kind)
{
    mCanExitEarly = true;
}

bool ImpactMove::CanAutoStart()
{
    return GetCharacter().IsSimulatedHere() && !GetCharacter().mFlags.mHasLandedHard;
}

/// Returns 0 to 4, by how far he has fallen.
static u32 GetFallBand(const ActorClient &character)
{
    constexpr f32 kHeights[] = {1, 2, 3.5f, 5};
    u32 band = 0;
    for (const f32 height : kHeights)
    {
        band += character.GetPosition().y - character.mFallStartHeight > height;
    }
    return band;
}

bool ImpactMove::Begin(const MoveRequestView &view)
{
    constexpr f32 kDips[] = {0.05f, 0.12f, 0.25f, 0.4f, 0.55f};
    const ActorClient &character = GetCharacter();
    const u32 band = GetFallBand(character);
    mDip = kDips[band];
    SetMoveAnimationBlend(0.1f, 0.1f, true);
    return FindMoveAnimation((character.IsCrouched() ? MoveClip::kCrouchedLanding : MoveClip::kLanding) + band) &&
           GameMove::Begin(view);
}

void ImpactMove::LowerCamera(f32 dip) const
{
    if (ThirdPersonCamera *camera = GetCharacter().GetCharacterCamera())
    {
        camera->mFallHeight = dip;
    }
}

Move *ImpactMove::Update()
{
    LowerCamera(mDip * std::sin(ClampToUnit(mAnimation.GetProgress()) * kPi));
    Move *next = GameMove::Update();
    TakeOwnerPlace();
    return next;
}

void ImpactMove::End()
{
    LowerCamera(0);
    GameMove::End();
}

void ImpactMove::Finish()
{
    LowerCamera(0);
    GameMove::Finish();
}
}
