#include "core/maths/heading_smoother.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/locomotion/cover.h"
#include "game/moves/locomotion/locomotion_tuning.h"
#include "game/moves/player/airlock_constraint.h"
#include "physics/collision/surface.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
f32 ProbeForCover(const CharacterLocomotion &loco, const Vector3 &start, f32 length, const Vector3 &way,
                  Vector3 *outNormal)
{
    return ProbeDistance(start, length, way, SurfaceNoCover, loco.mIgnoredBody, 0, outNormal);
}

/// Moves the point away from a gap until the wall is wide enough for him. side: away from the gap, along the wall.
static void LeaveGap(const CharacterLocomotion &loco, Vector3 &point, const Vector3 &normal, const Vector3 &side)
{
    const LocomotionTuning &tuning = gLocomotionTuning;
    const f32 skin = tuning.mProbeSkin;
    const Vector3 inGap = point - side * (tuning.mCoverSideReach / 2) - normal * (skin / 2) +
                          kWorldDown * (tuning.mCharacterHeight / 3 + skin);
    f32 missing = 0;
    for (const f32 up : {0.0f, tuning.mCharacterHeight - skin})
    {
        const f32 length = tuning.mCoverSideReach + skin;
        const f32 distance = ProbeForCover(loco, inGap + kWorldUp * up, length, side);
        missing = distance < length ? std::fmax(missing, distance) : missing;
    }
    point += side * (missing + skin);
}

bool ValidateCoverWall(const CharacterLocomotion &loco, Vector3 &point, const Vector3 &normal, bool mayMove)
{
    const LocomotionTuning &tuning = gLocomotionTuning;
    const f32 skin = tuning.mProbeSkin;
    const f32 half = tuning.mCoverSideReach / 2;
    const Matrix3 wall = MatrixFromDirection(normal);
    const f32 low = tuning.mCharacterHeight / 3;
    for (const f32 below : {low, low - 0.8f * tuning.mCharacterHeight})
    {
        for (const f32 end : {-half, half})
        {
            const Bounds slab = {{end - skin / 2, end + skin / 2}, {below, below + skin}, {-skin, skin}};
            constexpr u16 kWalls = SweepWorld | SweepFixedBodies | SweepOwnerMovedBodies;
            if (!TestOrientedBoxSweep(slab, point, wall, SurfaceNoCover, loco.mIgnoredBody, kWalls))
            {
                continue;
            }
            if (mayMove)
            {
                LeaveGap(loco, point, normal, wall.GetRight() * (end > 0 ? -1.0f : 1.0f));
            }
            return mayMove && ValidateCoverWall(loco, point, normal, false);
        }
    }
    // Keeps his shoulder out of another wall beside him.
    constexpr f32 kBeforeWall = 0.02f;
    const f32 room = tuning.mCrouchBox.x.mMax + skin;
    for (const f32 direction : {-1.0f, 1.0f})
    {
        const Vector3 side = wall.GetRight() * direction;
        const f32 distance = ProbeForCover(loco, point + normal * kBeforeWall, room, side);
        if (distance < room)
        {
            point -= side * (room - distance);
            return mayMove && ValidateCoverWall(loco, point, normal, false);
        }
    }
    return true;
}

bool GroundCoverCandidate(CharacterLocomotion &loco, const Vector3 &normal)
{
    const LocomotionTuning &tuning = gLocomotionTuning;
    const f32 reach = tuning.mCharacterHeight;
    constexpr f32 kMargin = 0.02f; // the box may touch what he leans on
    Vector3 &place = loco.mCandidatePosition;
    const f32 floor = ProbeDistance(place + kWorldUp * (reach / 2), reach, kWorldDown, 0, loco.mIgnoredBody);
    Bounds body = tuning.mCrouchBox;
    body.x = {body.x.mMin + kMargin, body.x.mMax - kMargin};
    body.z = {body.z.mMin + kMargin, body.z.mMax - kMargin};
    body.y.mMax = -2 * tuning.mProbeSkin;
    place.y += floor < reach ? floor - reach / 2 : 0;
    const bool fits = floor < reach &&
                      TestOrientedBoxSweep(body, place, MatrixFromDirection(normal), 0, loco.mIgnoredBody) &&
                      !IsCutOffByAirlock(loco.mPosition, place);
    loco.mCandidate = fits ? loco.mCandidate : LocomotionAction::Other;
    return fits;
}

/// Makes the wall that a probe has hit the candidate for cover, with his back to it. Returns false if it doesn't fit.
static bool TakeWall(CharacterLocomotion &loco, const Vector3 &hit, const Vector3 &normal)
{
    const LocomotionTuning &tuning = gLocomotionTuning;
    const f32 height = tuning.mCharacterHeight;
    if (std::fabs(normal.y) >= tuning.mCoverSlopeSin)
    {
        return false;
    }
    const Vector3 out = Normalised({normal.x, 0, normal.z});
    const f32 floor = ProbeForCover(loco, hit + out * tuning.mCoverDepth, height, kWorldDown);
    if (floor < 0.25f * height || floor > 0.75f * height)
    {
        return false;
    }
    Vector3 point = {hit.x, hit.y + floor - height / 2, hit.z};
    if (!ValidateCoverWall(loco, point, out, true))
    {
        return false;
    }
    loco.mCandidate = LocomotionAction::EnterCover;
    loco.mCandidatePosition = point + kWorldDown * (height / 2) + out * tuning.mCoverDepth;
    loco.mCandidateDirection = out;
    return GroundCoverCandidate(loco, out);
}

bool FindCoverWall(CharacterLocomotion &loco, bool aheadOnly)
{
    const LocomotionTuning &tuning = gLocomotionTuning;
    const Vector3 chest = loco.mPosition + kWorldUp * (tuning.mCharacterHeight / 2);
    const f32 ahead = GetHeading(loco.mModelForward);
    constexpr i32 kMostWays = 64;
    const i32 ways = std::min(tuning.mCoverFanCount, kMostWays);
    const f32 step = 2 * kPi / static_cast<f32>(std::max(ways, 1));
    f32 angle = 0;
    loco.mCandidate = LocomotionAction::Other;
    for (i32 i = 0; i <= (aheadOnly ? 0 : ways); ++i)
    {
        // Starts ahead, then alternates between both sides, farther and farther round.
        angle = i == 1 ? -step / 2 : i == 0 ? 0 : angle + (i % 2 == 0 ? step : -step) * static_cast<f32>(i - 1);
        const Vector3 way = {std::sin(ahead + angle), 0, std::cos(ahead + angle)};
        const f32 length = std::cos(angle) > tuning.mCoverFanHalfAngleCos ? tuning.mCoverProbeLengthFront
                                                                          : tuning.mCoverProbeLengthSide;
        Vector3 normal;
        const f32 distance = ProbeForCover(loco, chest, length, way, &normal);
        if (distance < length && TakeWall(loco, chest + way * distance, normal))
        {
            loco.mPromptCandidate = i == 0 ? LocomotionAction::EnterCover : loco.mPromptCandidate;
            return true;
        }
    }
    return false;
}
}
