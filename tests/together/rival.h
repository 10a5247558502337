#pragma once

// Plays a match like an average human: he looks for the others, turns to those he sees, needs time to react, misses now
// and then, reloads, and respawns after his death. If the mode has something to carry, he fetches it.
//
//     party[i].Do([](GameDriver &) { GetRival().Step(); });
//
// He only knows what his own machine knows, so he can play as any guest. In a game of friends he stays with one of
// them, and helps up downed players.

#include "core/maths/random.h"
#include "core/maths/vector.h"

#include <map>
#include <vector>

namespace Kovra
{
class ActorClient;

class Rival
{
public:
    /// Call it once before each frame of his program.
    void Step(f32 seconds);

    u32 mSeed = 1;
    f32 mError = 0.012f; // radians
    u32 mDeaths = 0;
    bool mStays = false; // doesn't follow others, because he is riding on something

private:
    const ActorClient *ChooseTarget() const;
    Vector3 ChooseGoal() const;
    const ActorClient *FindFriend() const;
    void Accompany(const ActorClient *target);
    void Fight(const ActorClient &target);
    void WalkTo(const Vector3 &goal);
    void TurnTo(const Vector3 &direction);
    void Hold(u32 key, bool isDown);
    void HoldButton(u32 button, bool isDown);
    void LetGo();

    RandomState mRandom;
    f32 mTime = 0, mSeconds = 0;
    EntityId mTarget = kNoEntity;
    f32 mSeenTime = 0; // since when he has seen his target
    f32 mTriggerTime = 0, mReloadTime = 0, mPlanTime = -10, mStuckTime = 0, mAsideTime = 0;
    f32 mAside = -1; // how he sidesteps obstacles; 1: to his right
    Vector3 mStuckPlace, mAim;
    std::vector<Vector3> mWay;
    std::map<u32, bool> mKeys, mButtons;
    bool mWasAlive = false;
};

/// Returns the rival of this program.
Rival &GetRival();
}
