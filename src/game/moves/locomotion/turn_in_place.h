#pragma once

#include "animation/animation_request.h"

namespace Kovra
{
class ActorClient;

/// Returns the clip with which a standing character turns by an angle, in radians to the right. 0 if there is none.
NameHash FindTurnClip(const ActorClient &character, f32 angle);

/// Turns the body of a standing character by stepping round, with a clip, when he looks far enough aside. His hands and
/// his look are free meanwhile.
class TurnInPlace
{
public:
    /// Call it each frame. heading: of the body; angle: from there to his look, to the right; both in radians. Returns
    /// the new heading.
    f32 Update(const ActorClient &character, f32 heading, f32 angle, f32 time);
    /// Ends the turn early, because he walks off.
    void Stop(const ActorClient &character);
    bool IsTurning() const { return mIsTurning; }

private:
    bool Start(const ActorClient &character, f32 heading, f32 angle, f32 rate = 1);

    AnimationRequest mClip;
    f32 mFrom = 0, mAngle = 0;       // radians
    f32 mElapsed = 0, mDuration = 0; // seconds
    f32 mWait = 0;                   // seconds for which he has looked aside
    bool mIsTurning = false;
};
}
