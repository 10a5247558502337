#include "animation/character/clip_names.h"
#include "core/maths/quaternion.h"
#include "game/characters/actor_client.h"
#include "game/moves/move_clips.h"
#include "game/moves/moves/moves_list.h"
#include "resources/blueprints/blueprints.h"

#include <cmath>

namespace Kovra
{
static PathKind ToPathKind(u32 value)
{
    constexpr u32 kStored = 3; // the rest of the byte is free
    return static_cast<PathKind>(value & kStored);
}

static bool IsByteSet(u32 value)
{
    return (value & 0xFF) != 0;
}

PositionedMove::PositionedMove(GameMoveManager &manager, NameHash id, MoveKind kind) : GameMove(manager, id, kind)
{
    mPlacesBodyAtEnd = true;
}

bool PositionedMove::GetMoveDirection(Vector3 &outDirection, SpeedClass &outSpeedClass) const
{
    if (!GetCharacter().mFlags.mIsAiDriven)
    {
        return GameMove::GetMoveDirection(outDirection, outSpeedClass);
    }
    outDirection = mPosition.mIsUsed ? Normalised(mPosition.mTarget - mPosition.mStart) : Vector3();
    outSpeedClass = SpeedClass::Slow;
    return true;
}

/// Checks the numbers, which may come from other machines.
static bool IsPlaceSound(const PositionedMoveRequest &request, const Vector3 &now)
{
    constexpr f32 kFarthest = 100, kLongest = 100; // metres, seconds
    constexpr f32 kSkewed = 0.1f;
    const auto isTime = [](f32 time) { return time >= 0 && time < kLongest; };
    return Length3(request.mPosition - now) < kFarthest && isTime(request.mDuration) && isTime(request.mBlendTime) &&
           isTime(request.mBlendOutTime) && std::fabs(Length3(request.mOrientation.GetForward()) - 1) < kSkewed &&
           std::fabs(Length3(request.mOrientation.GetRight()) - 1) < kSkewed;
}

bool PositionedMove::Begin(const MoveRequestView &view)
{
    const auto request = ReadMoveRequest<PositionedMoveRequest>(view);
    const ActorClient &character = GetCharacter();
    mStateValue = 1;
    mIsHolding = false;
    mAnimation.mClip = 0;
    if (view.mSize < sizeof(request) || !IsPlaceSound(request, character.GetPosition()))
    {
        return GameMove::Begin(view); // it ends immediately
    }
    if (request.mClip != 0)
    {
        SetMoveAnimation(request.mClip);
        SetMoveAnimationBlend(request.mBlendTime, request.mBlendOutTime, IsByteSet(request.mBlends));
        mAnimation.mStopsWithBlend = IsByteSet(request.mStopsWithBlend);
        mAnimation.mReplacesStance = IsByteSet(request.mReplacesStance);
        mAnimation.mParameters[0] = request.mFirstParameter;
        mAnimation.mParameters[1] = 2;
        mAnimation.mParameters[2] = request.mThirdParameter;
        mAnimation.mHasParameters = true;
    }
    const f32 duration = IsByteSet(request.mTakesClipLength) ? mAnimation.GetDuration() : request.mDuration;
    mOrientation.Aim(QuaternionFromMatrix3(request.mOrientation), duration, ToPathKind(request.mOrientationPath));
    mPosition.Aim(request.mPosition, duration, ToPathKind(request.mPositionPath));
    if (character.mFlags.mIsAiDriven && request.mClip == 0)
    {
        constexpr f32 kStandingSpeed = 2.3f, kLowSpeed = 1.5f; // metres a second
        mPosition.mDuration = Length3(request.mPosition - character.GetPosition()) /
                              (character.IsStanding() ? kStandingSpeed : kLowSpeed);
    }
    AttachMoveOrientationTarget();
    AttachMovePositionTarget();
    mIsHolding = IsByteSet(request.mHolds);
    return GameMove::Begin(view);
}

AiCoverMove::AiCoverMove(GameMoveManager &manager, NameHash id, MoveKind kind) : GameMove(manager, id, kind)
{
    mHasSilentStart = true;
}

bool AiCoverMove::Begin(const MoveRequestView &view)
{
    // The clips are in lists of the game, not in the request.
    const bool isHigh = GetId() == MoveId::kAiHighCover;
    const Blueprint *clips = FindBlueprint(kClipSetCategory, isHigh ? CommonClips::kHighCover : CommonClips::kLowCover);
    mAnimation.mClip = GetBlueprintInt(clips, HashName("Wait"), 0);
    SetMoveAnimationBlend(0.1f, 0, true);
    mAnimation.mReplacesStance = true;
    mIsHolding = true;
    mAnchor = GetCharacter().GetPosition();
    return GameMove::Begin(view);
}

void AiCoverMove::Tick(f32 time)
{
    GameMove::Tick(time);
    constexpr f32 kFar = 1; // metres
    if (Length3(GetCharacter().GetPosition() - mAnchor) > kFar)
    {
        End();
    }
}
}
