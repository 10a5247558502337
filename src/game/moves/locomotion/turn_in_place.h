#pragma once

#include "game/moves/framework/move_animation.h"

namespace Kovra
{
class ActorClient;

/// Returns the clip with which a standing character turns by an angle, in radians to the right. 0 if there is none.
NameHash FindTurnClip(const ActorClient &character, f32 angle);

/// Turns the body of a standing character by stepping round, with a clip. His hands and his look are free meanwhile.
class TurnInPlace
{
public:
    /// heading: of the body; angle: to the right; both in radians. Returns false if there is no such clip: then he
    /// turns without one.
    bool Start(const ActorClient &character, f32 heading, f32 angle);
    /// Returns the heading of the body. Call it while he is turning.
    f32 Update(f32 time);
    /// Ends the turn early, because he walks off.
    void Stop(const ActorClient &character);
    bool IsTurning() const { return mIsTurning; }

private:
    MoveAnimation mClip;
    f32 mFrom = 0, mAngle = 0;       // radians
    f32 mElapsed = 0, mDuration = 0; // seconds
    bool mIsTurning = false;
};
}
