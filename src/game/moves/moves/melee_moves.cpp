#include "core/maths/quaternion.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/moves/moves/moves_list.h"

namespace Kovra
{
static constexpr f32 kBlendTime = 0.1f; // seconds
static constexpr f32 kTurnTime = 0.2f;  // seconds, towards the target

bool MeleeAttackMove::Begin(const MoveRequestView &view)
{
    const auto request = ReadMoveRequest<MeleeMoveRequest>(view);
    if (!view || request.mClip == 0)
    {
        return false;
    }
    SetMoveAnimation(request.mClip);
    SetMoveAnimationBlend(kBlendTime, kBlendTime, true);
    const auto type = static_cast<CharacterType>(request.mCharacterType);
    mAnimation.mReplacesStance = type != CharacterType::Shooter && type != CharacterType::Big;
    mPositionMode = PositionMode::Free;
    if (const ActorClient *target = FindActorClient(request.mTarget))
    {
        // It strikes from where it stands.
        const Vector3 place = GetCharacter().GetPosition();
        Vector3 way = target->GetPosition() - place;
        way.y = 0;
        mPosition.Aim(place, kBlendTime, PathKind::Straight);
        mOrientation.Aim(QuaternionFromMatrix3(MatrixFromDirection(way)), kTurnTime, PathKind::Straight);
        AttachMovePositionTarget();
        AttachMoveOrientationTarget();
    }
    return GameMove::Begin(view);
}

bool MeleeLeapMove::Begin(const MoveRequestView &view)
{
    const auto request = ReadMoveRequest<MeleeMoveRequest>(view);
    if (!view || request.mClip == 0)
    {
        return false;
    }
    SetMoveAnimation(request.mClip);
    SetMoveAnimationBlend(kBlendTime, kBlendTime, true);
    mAnimation.mReplacesStance = true;
    mPositionMode = PositionMode::Velocity;
    if (const ActorClient *target = FindActorClient(request.mTarget))
    {
        const Vector3 way = target->GetPosition() - GetCharacter().GetPosition();
        mOrientation.Aim(QuaternionFromMatrix3(MatrixFromDirection({way.x, 0, way.z})), kTurnTime, PathKind::Straight);
        AttachMoveOrientationTarget();
    }
    return GameMove::Begin(view);
}
}
