#pragma once

// Taking cover. The player's character sits with its back to a wall, goes along it, stops at its end or turns into the
// next corner, and comes out to shoot: over a low wall, or past its end.
//
//     if (FindCoverWall(loco)) { loco.CommitLocomotionAction(true); } // the move brings him there
//     UpdateCoverMovement(loco, wanted, controls);                    // each frame while he has a stance
//     ... loco.mCoverSlide                                            // the way that he goes
//
// The locomotion keeps the wall (mCoverNormal, out of it) and the place behind it that he comes back to. Left and right
// are those of who looks at the wall. Main thread.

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

/// How far it is along a unit direction to something that can hide him; kNothingHit for none.
f32 ProbeForCover(const CharacterLocomotion &loco, const Vector3 &start, f32 length, const Vector3 &way,
                  Vector3 *outNormal = nullptr);
/// A wall nearby that hides a crouched man. It becomes the candidate. aheadOnly: only one that he looks at.
bool FindCoverWall(CharacterLocomotion &loco, bool aheadOnly = false);
/// point: on the wall, half a man high. It may be moved away from the wall's end, once.
bool ValidateCoverWall(const CharacterLocomotion &loco, Vector3 &point, const Vector3 &normal, bool mayMove);
/// Puts the candidate on to the floor. False, and no candidate, when there is no floor or no room.
bool GroundCoverCandidate(CharacterLocomotion &loco, const Vector3 &normal);

/// wanted: the way that the player asks for, in the world, of length up to 1.
void UpdateCoverMovement(CharacterLocomotion &loco, const Vector3 &wanted, const CoverControls &controls);
/// Nothing is above the wall: he can shoot over it. aside: metres to the right.
bool IsLowCover(const CharacterLocomotion &loco, f32 aside = 0);
/// He looks away from the wall, and needn't come out of cover to see something.
bool IsLookingOutOfCover(const CharacterLocomotion &loco);
/// What an action of cover changes before its move, if it needs one: false when that is all.
bool BeginCoverAction(CharacterLocomotion &loco);

/// A wall stands across his way, too near to go on. The candidate is to go round the corner, when that wall hides him.
bool ProbeCoverCorner(CharacterLocomotion &loco, const Vector3 &way);
/// Where the wall ends, he stops: goes there, or is there. False when no end is found.
bool ProbeCoverEnd(CharacterLocomotion &loco, const Vector3 &way);
/// Where he could come out to shoot becomes the candidate.
bool ProbeCoverEmerge(CharacterLocomotion &loco);
}
