#pragma once

// Taking cover. The player's character sits with its back to a wall, goes along it, stops at its end or turns into the
// next corner, and comes out to shoot: over a low wall, or past its end.
//
//     if (FindCoverWall(loco)) { loco.CommitLocomotionAction(true); } // the move brings him there
//     UpdateCoverMovement(loco, wanted, controls);                    // each frame while he has a stance
//     ... loco.mCoverSlide                                            // the way that he goes
//
// The locomotion keeps the wall (mCoverNormal, out of it) and the place behind it to which he returns. Left and right
// are as seen when facing the wall. Main thread.

#include "core/maths/vector.h"

namespace Kovra
{
class CharacterLocomotion;

struct CoverControls
{
    bool mFires = false;
    bool mPressesCover = false;
    bool mSprints = false;
};

/// Returns the distance along a unit vector to something that can hide him, or kNothingHit.
f32 ProbeForCover(const CharacterLocomotion &loco, const Vector3 &start, f32 length, const Vector3 &way,
                  Vector3 *outNormal = nullptr);
/// Finds a wall nearby that hides a crouched character, and makes it the candidate. aheadOnly: only one that he looks
/// at.
bool FindCoverWall(CharacterLocomotion &loco, bool aheadOnly = false);
/// point: on the wall, half a man high. mayMove: the point may be moved away from the wall's end, once.
bool ValidateCoverWall(const CharacterLocomotion &loco, Vector3 &point, const Vector3 &normal, bool mayMove);
/// Puts the candidate on the floor. Returns false, and clears the candidate, if there is no floor or no room.
bool GroundCoverCandidate(CharacterLocomotion &loco, const Vector3 &normal);

/// wanted: the direction that the player asks for, in the world, of length up to 1.
void UpdateCoverMovement(CharacterLocomotion &loco, const Vector3 &wanted, const CoverControls &controls);
/// Returns true if nothing is above the wall, so that he can shoot over it. aside: metres to the right.
bool IsLowCover(const CharacterLocomotion &loco, f32 aside = 0);
/// Returns true if he looks away from the wall, and needn't come out of cover to see something.
bool IsLookingOutOfCover(const CharacterLocomotion &loco);
/// Prepares a cover action for its move. Returns false if the action needs no move.
bool BeginCoverAction(CharacterLocomotion &loco);

/// Returns true if a wall across his path stops him. If that wall hides him, turning the corner becomes the candidate.
bool ProbeCoverCorner(CharacterLocomotion &loco, const Vector3 &way);
/// Stops him at the end of the wall: he goes there, or is there. Returns false if no end is found.
bool ProbeCoverEnd(CharacterLocomotion &loco, const Vector3 &way);
/// Makes the place where he could come out to shoot the candidate.
bool ProbeCoverEmerge(CharacterLocomotion &loco);
}
