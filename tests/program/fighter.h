#pragma once

// Plays the fort's mission roughly like a human: he only sees what is in view, needs time to react, turns at a human
// speed, misses like a human, hides when he is hurt, reloads when nobody is near, and picks up ammunition.
//
//     Fighter fighter(game, {.mSeed = 3});
//     while (fighter.Step()) ...
//
// His log records what has happened to him.

#include "core/maths/random.h"
#include "core/maths/vector.h"
#include "tests/support/find_way.h"
#include "tests/support/game_driver.h"

#include <map>
#include <set>
#include <string>
#include <vector>

namespace Kovra
{
class Actor;
class ActorClient;
class Firearm;
class Trap;
struct DamageRecord;

/// Angles in radians, times in seconds.
struct FighterSkill
{
    u32 mSeed = 1;
    f32 mReaction = 0.35f;     // to notice somebody nearby
    f32 mTurnRate = 5;         // of his view
    f32 mError = 0.011f;       // of his aim, after he has had time for it
    f32 mScopedError = 0.003f; // like mError, through a scope
    bool mShutsWays = true;    // leaves his post to lower the gate and to bury the tunnel
};

/// Where he makes his stand, and his direction of view.
struct FighterPost
{
    Vector3 mPlace;
    std::vector<Vector3> mWatched;
    bool mHasCover = true; // he ducks behind it
};

class Fighter
{
public:
    static constexpr f32 kFrame = 1.0f / 30;

    Fighter(GameDriver &game, const FighterSkill &skill, std::vector<FighterPost> posts);
    virtual ~Fighter();

    /// Plays one frame. Returns false when he is dead or the level is over.
    virtual bool Step();
    /// Call it after he has respawned at a checkpoint.
    void BeginAgain();

    std::string mLog;
    bool mIsTalkative = true;
    f32 mTime = 0;
    u32 mShots = 0, mKills = 0;
    std::map<std::string, f32> mHurtBy; // damage, by kind
    std::string mLastHit;

protected:
    struct Seen
    {
        f32 mSince = -1, mLast = -1; // when he was in sight
        bool mIsNoticed = false, mIsDead = false;
    };

    void LookAround();
    void CountDead();
    Actor *ChooseTarget();
    virtual void Plan();
    virtual std::vector<Vector3> PlanWay(const Vector3 &goal) const;
    void Use(const Vector3 &place, f32 radius, bool isUsing);
    void Defend();
    bool ShutWays();
    void BuryTunnel();
    bool HasSatchel() const;
    /// Lays a satchel that he carries.
    void LaySatchel(const Vector3 &place, f32 radius);
    void HuntSleepers();
    /// Helps up a downed friend if nobody is near. Returns false if there is none.
    bool HelpFriend();
    bool FetchRounds(f32 farthest = 25); // the longest way that he would go, in metres
    bool HasRifleRounds() const;
    void Hide();
    void Heal();
    void FollowWay();
    bool IsFree(const Vector3 &direction) const;
    void BackOff(const Vector3 &from);
    virtual void Walk(const Vector3 &direction, bool isSprinting);
    void Aim(Actor *target);
    void ShootAtMark();
    bool UseScope(f32 distance);
    void TurnTo(const Vector3 &direction, f32 rate);
    /// Turns to the right and down in this frame.
    virtual void Turn(f32 yaw, f32 pitch);
    void Fire(Actor &target, f32 aside);
    void ChooseWeapon(f32 distance);
    virtual void SendKey(u32 key, bool isDown);
    virtual void SendButton(u32 button, bool isDown);
    virtual void TakeWeapon(u32 gun);
    void Press(u32 key);
    void Hold(u32 key, bool isDown);
    void HoldButton(u32 button, bool isDown);
    void Crouch(bool isCrouched);
    void Note(const std::string &what);
    f32 Draw(f32 width);
    static void NoteHit(const ActorClient &victim, const DamageRecord &record);

    Vector3 GetPlace() const;
    bool IsAt(const Vector3 &place, f32 radius) const;
    bool CanSee(const Actor &actor) const;
    f32 GetHealth() const;

    GameDriver &mGame;
    const FighterSkill mSkill;
    const std::vector<FighterPost> mPosts;
    RandomState mRandom;

    // Characters that he knows.
    std::map<EntityId, Seen> mSeen;
    EntityId mTarget = kNoEntity;
    f32 mTargetTime = 0;
    f32 mLastSeenTime = 0; // when he last saw an enemy
    f32 mNearTime = 0;     // when an enemy was last close
    f32 mLookTime = 0;

    // His goal.
    Vector3 mGoal;
    bool mHasGoal = false, mIsGoalUsed = false;
    f32 mGoalRadius = 1;
    std::vector<Vector3> mWay;
    f32 mPlanTime = -10;
    Vector3 mStuckPlace;
    f32 mStuckTime = 0, mSidestepTime = 0, mDownTime = 0;
    bool mSidestepsRight = false;
    u32 mStuckCount = 0;

    // Things that he picks up.
    EntityId mFetched = kNoEntity;
    f32 mFetchTime = 0;
    std::set<EntityId> mOutOfReach;

    // His current actions.
    bool mIsHiding = false;
    f32 mHideTime = 0;
    Vector3 mHidingPlace;
    bool mIsAtPost = false, mIsAtBrake = false; // of the gate
    u32 mPost = 0;
    Vector3 mError; // yaw, pitch
    f32 mSteadyTime = 0;
    f32 mTriggerTime = 0, mSwitchTime = 0, mReloadTime = 0, mPressTime = 0, mHealTime = 0, mCrouchTime = 0,
        mReportTime = 0;
    u32 mRounds = 0;
    Vector3 mMark; // an object that he shoots at while he has no target
    bool mHasMark = false;
    bool mWaitsForMark = false; // he only aims at it
    std::map<u32, bool> mKeys, mButtons;
};

/// Returns the kind of a non-player character, such as "Drudge".
std::string GetEnemyName(const Actor &actor);
/// Returns the last satchel laid south of `north` (metres), or null.
const Trap *FindSatchel(f32 north = 1e9f);
/// Returns true for characters on the player's side.
bool IsFriend(const Actor &actor);
/// Returns true if nothing of the level is between them.
bool IsClear(const Vector3 &from, const Vector3 &to);
}
