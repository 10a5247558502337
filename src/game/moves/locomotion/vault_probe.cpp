#include "game/characters/actor_client.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/locomotion/locomotion_tuning.h"
#include "game/moves/locomotion/world_probes.h"

#include <cmath>

namespace Kovra
{
static constexpr f32 kGap = 0.02f;

namespace
{
/// An obstacle in his way.
struct Obstacle
{
    Vector3 mFront;  // at the character's feet
    Vector3 mNormal; // out of it, level
    Vector3 mSide;   // along it
    f32 mTop = 0;    // above the feet
};
}

/// Finds an obstacle of about the height that a vault needs.
static bool FindObstacle(CharacterLocomotion &loco, f32 reach, Obstacle &outObstacle)
{
    const LocomotionTuning &tuning = gLocomotionTuning;
    const f32 least = tuning.mVaultHeight - tuning.mProbeSkin;
    const f32 most = tuning.mVaultHeight + 2 * tuning.mProbeSkin;
    f32 distance = 0;
    Vector3 normal;
    if (!FindWallAhead(loco, least, reach, distance, normal) || std::fabs(normal.y) > tuning.mCoverSlopeSin)
    {
        return false;
    }
    loco.mActionDirection = normal;
    outObstacle.mFront = loco.mPosition + loco.mProbeDirection * distance;
    outObstacle.mNormal = Normalised({normal.x, 0, normal.z});
    loco.SetProbeDirection(-outObstacle.mNormal);
    outObstacle.mSide = loco.mProbeFrame.GetRight();
    outObstacle.mTop =
        MeasureLedgeHeight(loco, most, least, outObstacle.mFront - outObstacle.mNormal * tuning.mProbeSkin);
    return outObstacle.mTop <= most;
}

/// Returns true if the wall goes on above the edge: then the room behind the edge is the inside of the wall.
static bool IsMoulding(const CharacterLocomotion &loco, const Vector3 &edge, const Vector3 &out)
{
    constexpr f32 kAbove = 0.3f, kBefore = 0.1f, kLength = 0.6f;
    const Vector3 start = edge + kWorldUp * kAbove + out * kBefore;
    return ProbeDistance(start, kLength, -out, 0, loco.mIgnoredBody) < kLength;
}

/// Checks whether he can vault over it and land on the other side.
static bool ProbeVault(CharacterLocomotion &loco, const Obstacle &obstacle, const Vector3 &behind)
{
    const LocomotionTuning &tuning = gLocomotionTuning;
    const f32 length = tuning.mVaultDepth - tuning.mVaultBackProbe + tuning.mProbeSkin;
    const f32 back = ProbeDistance(behind + kWorldUp * (tuning.mVaultHeight - tuning.mProbeSkin),
                                   length,
                                   obstacle.mNormal,
                                   loco.mProbeMask,
                                   loco.mIgnoredBody);
    if (back > tuning.mVaultDepth - tuning.mVaultBackProbe + kGap)
    {
        return false;
    }
    const bool isRunning = loco.GetOwner().IsStanding() && loco.mSpeedClass == SpeedClass::Medium;
    Bounds passage;
    if (!ReadRangeRecord(isRunning || loco.mHasStance ? HashName("VaultRunning") : HashName("Vault"), passage))
    {
        return false;
    }
    passage.y.mMax = -obstacle.mTop - kGap;
    const Vector3 edge = obstacle.mFront - obstacle.mNormal * tuning.mProbeSkin + Vector3{0, passage.y.mMax, 0};
    const Vector3 shift = FitBetweenSides(loco, edge, obstacle.mSide, -passage.x.mMin, passage.x.mMax);
    if (!loco.IsBoxClear(passage, obstacle.mFront + shift, 0))
    {
        return false;
    }
    constexpr f32 kDeepest = 3; // metres that he may jump down
    if (ProbeDistance(behind + kWorldUp * kGap, kDeepest, kWorldDown, 0, loco.mIgnoredBody) > kDeepest)
    {
        return false;
    }
    const f32 depth = tuning.mVaultDepth + 0.01f - back;
    loco.mAction = LocomotionAction::Vault;
    loco.mActionPosition = obstacle.mFront + shift + obstacle.mNormal * ((tuning.mVaultDepth - depth) / 2) +
                           kWorldUp * (obstacle.mTop - tuning.mVaultHeight);
    return true;
}

/// Checks whether he can climb on to it: it must go on behind its front, on both sides of the middle.
static void ProbeMantle(CharacterLocomotion &loco, const Obstacle &obstacle)
{
    const LocomotionTuning &tuning = gLocomotionTuning;
    const f32 skin = tuning.mProbeSkin;
    for (const f32 half : {0.0f, 1.0f})
    {
        const Bounds slab = {{half * tuning.mMantleWidth - (0.5f * tuning.mMantleWidth + skin),
                              half * tuning.mMantleWidth + skin - 0.5f * tuning.mMantleWidth},
                             {-obstacle.mTop - skin, -obstacle.mTop + skin},
                             {tuning.mMantleDepth - skin, tuning.mMantleDepth + skin}};
        if (loco.IsBoxClear(slab, obstacle.mFront, loco.mProbeMask))
        {
            return;
        }
    }
    Bounds room;
    if (!ReadRangeRecord(HashName("Mantle"), room))
    {
        return;
    }
    const Vector3 edge = obstacle.mFront - obstacle.mNormal * skin + Vector3{0, room.y.mMin, 0};
    const Vector3 shift = FitBetweenSides(loco, edge, obstacle.mSide, -room.x.mMin, room.x.mMax);
    if (loco.IsBoxClear(room, obstacle.mFront + shift, 0))
    {
        loco.mAction = LocomotionAction::Mantle;
        loco.mActionPosition = obstacle.mFront + shift + kWorldUp * (obstacle.mTop - tuning.mVaultHeight);
        loco.mSkipsClimb = true;
    }
}

void ProbeVaultOrMantle(CharacterLocomotion &loco)
{
    Obstacle obstacle;
    Bounds landing;
    if (!FindObstacle(loco, gLocomotionTuning.mWallProbeDistance, obstacle) ||
        !ReadRangeRecord(HashName("VaultLanding"), landing))
    {
        return;
    }
    const Vector3 behind = obstacle.mFront - obstacle.mNormal * (gLocomotionTuning.mVaultDepth + 0.01f);
    if (loco.IsBoxClear(landing, behind, 0))
    {
        ProbeVault(loco, obstacle, behind);
    }
    else
    {
        ProbeMantle(loco, obstacle);
    }
}

/// Checks whether he can climb on to a ledge above his head: his hands must reach the edge, with room above it.
static bool ProbeClimbTo(CharacterLocomotion &loco, f32 height)
{
    constexpr f32 kReach = 0.25f; // metres by which the clip can climb more or less
    const LocomotionTuning &tuning = gLocomotionTuning;
    f32 distance = 0;
    Vector3 normal;
    Bounds room, way;
    if (!FindWallAhead(loco, height - kReach, tuning.mWallProbeDistance, distance, normal) ||
        std::fabs(normal.y) > tuning.mCoverSlopeSin || !ReadRangeRecord(HashName("Climb"), room) ||
        !ReadRangeRecord(HashName("ClimbWay"), way))
    {
        return false;
    }
    const Vector3 out = Normalised({normal.x, 0, normal.z});
    const Vector3 front = loco.mPosition + loco.mProbeDirection * distance;
    const f32 top = MeasureLedgeHeight(loco, height + kReach, height - kReach, front - out * tuning.mProbeSkin);
    if (top > height + kReach)
    {
        return false;
    }
    loco.SetProbeDirection(-out);
    const Vector3 edge = front + kWorldUp * top;
    const Bounds above = {way.x, {way.y.mMin - way.y.mMax - top, -1.8f}, way.z}; // over his head
    if (IsMoulding(loco, edge, out) || !loco.IsBoxClear(room, edge, 0) || !loco.IsBoxClear(above, front, 0))
    {
        return false;
    }
    loco.mActionPosition = front + kWorldUp * (top - height);
    loco.mActionDirection = out;
    return true;
}

void ProbeClimb(CharacterLocomotion &loco)
{
    if (ProbeClimbTo(loco, gLocomotionTuning.mClimbHeightLow))
    {
        loco.mAction = LocomotionAction::ClimbUp;
    }
    else if (ProbeClimbTo(loco, gLocomotionTuning.mClimbHeightHigh))
    {
        loco.mAction = LocomotionAction::ClimbHigh;
    }
}

bool ProbeLedgeAhead(CharacterLocomotion &loco)
{
    const Vector3 aim = loco.GetOwner().GetAimDirection();
    const LocomotionTuning &tuning = gLocomotionTuning;
    const Vector3 direction = loco.mActionDirection, place = loco.mPosition;
    loco.SetProbeDirection(Normalised({aim.x, 0, aim.z}));
    loco.mProbeMask = 0;
    loco.mPosition += loco.mProbeFrame.GetRight() * tuning.mLedgeProbeOffset;
    Obstacle obstacle;
    const bool isFound = FindObstacle(loco, tuning.mWallProbeDistance + tuning.mLedgeProbeOffset, obstacle);
    loco.mActionDirection = direction;
    loco.mPosition = place;
    if (!isFound)
    {
        return false;
    }
    const Bounds above = {{-tuning.mProbeSkin, tuning.mProbeSkin},
                          {-obstacle.mTop - 3 * tuning.mProbeSkin, -obstacle.mTop - kGap},
                          {-tuning.mProbeSkin, tuning.mLedgeDepth + tuning.mProbeSkin}};
    return loco.IsBoxClear(above, obstacle.mFront, 0);
}
}
