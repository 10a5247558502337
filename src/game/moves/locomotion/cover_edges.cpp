#include "game/characters/actor_client.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/locomotion/cover.h"
#include "game/moves/locomotion/locomotion_tuning.h"

#include <cmath>

// Corners and ends of a wall that he moves along in cover.

namespace Kovra
{
bool ProbeCoverCorner(CharacterLocomotion &loco, const Vector3 &way)
{
    const LocomotionTuning &tuning = gLocomotionTuning;
    const f32 reach = tuning.mCoverSideReach;
    const f32 halfWidth = tuning.mCrouchBox.x.mMax;
    Vector3 start =
        loco.mPosition - loco.mCoverNormal * (0.9f * tuning.mCoverDepth) + kWorldUp * (tuning.mCharacterHeight / 2);
    Vector3 normal;
    f32 distance = ProbeForCover(loco, start, reach, way, &normal);
    if (distance >= reach)
    {
        start += loco.mCoverNormal * (0.4f * tuning.mCoverDepth);
        distance = ProbeForCover(loco, start, reach, way, &normal);
    }
    if (distance >= reach)
    {
        return false;
    }
    const Vector3 out = Normalised({normal.x, 0, normal.z});
    const bool isNear = distance <= halfWidth + tuning.mProbeSkin;
    if (loco.GetOwner().IsInCoverStance() || Dot3(out, loco.mCoverNormal) < tuning.mCornerNormalCos ||
        std::fabs(normal.y) > tuning.mCoverSlopeSin)
    {
        return isNear;
    }
    const Vector3 side = Normalised(loco.mCoverNormal - out * Dot3(out, loco.mCoverNormal));
    Vector3 corner = start + way * distance + side * halfWidth;
    if (!ValidateCoverWall(loco, corner, out, true) || Dot3(corner - start, side) > reach)
    {
        return isNear;
    }
    loco.mCandidate = LocomotionAction::CornerTurn;
    loco.mCandidateDirection = out;
    loco.mCandidatePosition = corner + kWorldDown * (tuning.mCharacterHeight / 2) + out * tuning.mCoverDepth;
    return GroundCoverCandidate(loco, out) || isNear;
}

bool ProbeCoverEnd(CharacterLocomotion &loco, const Vector3 &way)
{
    const LocomotionTuning &tuning = gLocomotionTuning;
    const f32 skin = tuning.mProbeSkin;
    const f32 reach = tuning.mCoverSideReach;
    const Vector3 beyond = loco.mPosition + way * (reach + skin);
    const Vector3 inWall = beyond - loco.mCoverNormal * (tuning.mCoverDepth + skin);
    // Probes from beyond the end back to the wall, at the height of his head and his knees, and back to the floor.
    f32 back = ProbeForCover(loco, beyond + kWorldDown * skin, reach, -way);
    for (const f32 height : {tuning.mCharacterHeight - skin, tuning.mCharacterHeight / 4})
    {
        back = std::fmin(back, ProbeForCover(loco, inWall + kWorldUp * height, reach, -way));
    }
    if (back >= reach)
    {
        return false;
    }
    loco.mCandidate = LocomotionAction::StopAtEnd;
    loco.mCandidatePosition = loco.mPosition + way * (reach + skin - back - tuning.mCrouchBox.x.mMax);
    loco.mCandidateDirection = way;
    if (Length3(loco.mCandidatePosition - loco.mPosition) < skin || !GroundCoverCandidate(loco, loco.mCoverNormal))
    {
        loco.mCandidate = LocomotionAction::Other;
        return true;
    }
    loco.CommitLocomotionAction(true);
    return true;
}

/// Checks the place beside the end of the wall from which he can see round it.
static bool ProbeSide(CharacterLocomotion &loco, bool isRight)
{
    constexpr f32 kOutRight = 0.234f, kOutLeft = 0.534f; // metres away from the wall
    const LocomotionTuning &tuning = gLocomotionTuning;
    const Vector3 side = MatrixFromDirection(-loco.mCoverNormal).GetRight() * (isRight ? 1.0f : -1.0f);
    const f32 step = isRight ? tuning.mEmergeSideStepRight : tuning.mEmergeSideStepLeft;
    Vector3 way = side * step + loco.mCoverNormal * (isRight ? kOutRight : kOutLeft);
    const Vector3 place = loco.mPosition + way;
    const f32 length = NormaliseVector3(way);
    const Vector3 chest = loco.mPosition + kWorldUp * (tuning.mCharacterHeight / 2);
    const Vector3 besideWall = loco.mPosition - loco.mCoverNormal * (1.1f * tuning.mCoverDepth) + side * step +
                               kWorldUp * (tuning.mCharacterHeight - tuning.mProbeSkin);
    if (ProbeDistance(chest, length, way, 0, loco.mIgnoredBody) < length ||
        ProbeForCover(loco, besideWall, step, -side) >= step)
    {
        return false;
    }
    loco.mCandidate = LocomotionAction::CoverEmerge;
    loco.mCandidatePosition = place;
    loco.mCandidateDirection = -loco.mCoverNormal;
    return GroundCoverCandidate(loco, -loco.mCoverNormal);
}

bool ProbeCoverEmerge(CharacterLocomotion &loco)
{
    const Stance stance = loco.GetOwner().GetCharacterStance(true);
    loco.mCandidate = LocomotionAction::Other;
    loco.mCanEmerge = false;
    if (stance == Stance::AtRightEnd || stance == Stance::AtLeftEnd)
    {
        loco.mCanEmerge = ProbeSide(loco, stance == Stance::AtRightEnd);
        if (loco.mCanEmerge)
        {
            return true;
        }
    }
    if (IsCoverStance(stance) || !IsLowCover(loco))
    {
        return false;
    }
    loco.mCandidate = LocomotionAction::CoverEmerge;
    loco.mCandidatePosition = loco.mPosition + loco.mCoverNormal * gLocomotionTuning.mEmergeStep;
    loco.mCandidateDirection = -loco.mCoverNormal;
    return GroundCoverCandidate(loco, -loco.mCoverNormal);
}
}
