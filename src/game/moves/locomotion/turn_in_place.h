#pragma once

#include "game/moves/framework/move_animation.h"

namespace Kovra
{
class ActorClient;

/// With which somebody who stands turns by an angle, in radians to the right. 0: there is none.
NameHash FindTurnClip(const ActorClient &character, f32 angle);

/// Who stands turns his body by stepping round, with a clip. His hands and his look are free meanwhile.
class TurnInPlace
{
public:
    /// heading: of the body. angle: to the right. Radians. False without such a clip: then he turns without it.
    bool Start(const ActorClient &character, f32 heading, f32 angle);
    /// Where the body looks now. Call it while he is turning.
    f32 Update(f32 time);
    /// Before its end, because he walks off.
    void Stop(const ActorClient &character);
    bool IsTurning() const { return mIsTurning; }

private:
    MoveAnimation mClip;
    f32 mFrom = 0, mAngle = 0;       // radians
    f32 mElapsed = 0, mDuration = 0; // seconds
    bool mIsTurning = false;
};
}
