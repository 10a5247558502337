#pragma once

// Surroundings and intentions of a character that is controlled on this machine: where it stands and wants to go, what
// it could do there, and what it has chosen. Probes write what they find; CommitLocomotionAction requests the move.
//
//     loco.CacheLocomotionState(); // once a frame, before the probes
//     ProbeVaultOrMantle(loco);    // may set mAction
//     loco.CommitLocomotionAction(false);
//
// Directions are level unit vectors, or zero. A box that is probed turns with the probe's direction: x across, y down,
// z along it. Main thread.

#include "game/moves/framework/game_move.h"
#include "game/moves/locomotion/turn_in_place.h"
#include "physics/body_id.h"
#include "physics/collision/sweep.h"

namespace Kovra
{
/// Actions have the numbers of the moves that they request.
using LocomotionAction = MoveKind;

class CharacterLocomotion
{
public:
    explicit CharacterLocomotion(ActorClient &owner);

    ActorClient &GetOwner() const { return mOwner; }

    void CacheLocomotionState();
    /// Requests the move of the action, or of the candidate. Returns false if there is none, or if the action needs no
    /// move.
    bool CommitLocomotionAction(bool fromCandidate);
    /// Requests the move to a posture, at the place that a probe has found for it.
    void CommitPosture(Posture posture);
    /// Sets the direction of the probes that follow.
    void SetProbeDirection(const Vector3 &direction);
    /// Returns true if a box, as seen from `place`, has room. excuses: surfaces that don't count.
    bool IsBoxClear(const Bounds &box, const Vector3 &place, u16 excuses, u16 bodies = SweepWorld | SweepBodies) const;

    // Where the action is done.
    LocomotionAction mAction = LocomotionAction::Other;
    Vector3 mActionPosition;
    Vector3 mActionDirection;
    u32 mActionArgument = 0;
    EntityId mActionPartner = kNoEntity;                      // the character or object involved
    LocomotionAction mUseCandidate = LocomotionAction::Other; // what the use key would do now

    // An action that waits for the player's key, or is only shown.
    LocomotionAction mCandidate = LocomotionAction::Other;
    Vector3 mCandidatePosition;
    Vector3 mCandidateDirection; // of cover: out of the wall
    LocomotionAction mPromptCandidate = LocomotionAction::Other;
    LocomotionAction mWayOverCover = LocomotionAction::Other; // shown as well while he sits behind a wall

    // Refreshed in each frame.
    Vector3 mPosition;
    Vector3 mIntentDirection; // where it wants to go
    Vector3 mModelForward;
    Vector3 mEntityForward;
    SpeedClass mSpeedClass = SpeedClass::Idle; // that was asked for
    bool mHasStance = false;

    // The probe that runs.
    Vector3 mProbeDirection;
    Matrix3 mProbeFrame;
    u16 mProbeMask = 0;
    BodyId mIgnoredBody = kNoBody;

    // Cover.
    Vector3 mCoverNormal; // out of the wall that he sits at
    Vector3 mCoverPlace;  // where he sat before he came out to shoot
    Vector3 mCoverSlide;  // his way along it, of about length 1
    bool mStandsUpAfterCover = false;
    bool mTakesCoverWhenUp = false; // he lay when he was asked to
    bool mCanEmerge = false;        // past the end of the wall
    f32 mPullAwayTime = 0;          // seconds

    // Probes that needn't run in this frame.
    bool mSkipsClimb = false;
    bool mSkipsVault = false;
    bool mHasCommitted = false;
    bool mIsSideVariant = false; // it had to step aside
    bool mCanDive = true;        // where he lies down

    Vector3 mWalkVelocity; // of its own feet, metres a second
    bool mIsTurning = false;
    TurnInPlace mTurn;
    f32 mAirTime = 0; // seconds since its feet left the ground

private:
    void SendMoveRequest(const LocomotionMoveRequest &request);

    ActorClient &mOwner;
};

// Postures.
/// Returns true if there is room to crouch, or to stand. Sets the action.
bool ProbeStanceChange(CharacterLocomotion &loco, bool toStand);
bool ProbeStandUp(CharacterLocomotion &loco);
void PrepareCrouchAction(CharacterLocomotion &loco);
}
