#pragma once

// Plays a match as a person does who isn't very good at it: he looks for the others, turns to whom he sees, needs a
// moment, misses now and then, loads, and comes back when he has fallen. Where something is to be carried he goes for
// it.
//
//     party[i].Do([](GameDriver &) { GetRival().Step(); });
//
// He knows no more than his own machine does, so that he may be anybody's guest. In a game of friends he stays with one
// of them, and helps up who has fallen.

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
    /// Once before each frame of the program that he plays in.
    void Step(f32 seconds);

    u32 mSeed = 1;
    f32 mError = 0.012f; // radians
    u32 mDeaths = 0;
    bool mStays = false; // where he is, whoever goes: he rides on something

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
    f32 mSeenTime = 0; // since when
    f32 mTriggerTime = 0, mReloadTime = 0, mPlanTime = -10, mStuckTime = 0, mAsideTime = 0;
    f32 mAside = -1; // 1: to his right, where something is in his way
    Vector3 mStuckPlace, mAim;
    std::vector<Vector3> mWay;
    std::map<u32, bool> mKeys, mButtons;
    bool mWasAlive = false;
};

/// Of this program.
Rival &GetRival();
}
