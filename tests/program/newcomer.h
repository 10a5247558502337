#pragma once

// Plays the fort like a first-time player: with keyboard and mouse or a gamepad, and only by what the screen shows. He
// follows the objectives' signs over ground that he has seen, and asks for a sign that he has lost. In fights he
// behaves like the fighter.
//
//     Newcomer newcomer(game, {.mSeed = 3}, Device::Pad, posts);
//     while (newcomer.Step()) ...

#include "tests/program/fighter.h"
#include "tests/program/player.h"

namespace Kovra
{
class ObjectiveMarkerClient;
enum class PromptId : i32;

class Newcomer : public Fighter
{
public:
    Newcomer(GameDriver &game, const FighterSkill &skill, Device device, std::vector<FighterPost> posts);

    bool Step() override;
    /// Returns what he would complain about.
    std::string Describe() const;

    bool mTakesRounds = true;

protected:
    /// Does what the objectives' texts ask beyond following their signs. Returns false if there is nothing.
    virtual bool DoAsTold();
    virtual bool IsToldToHunt() const;
    /// Returns false if he knows that he has nothing to do there.
    virtual bool MakesSense(EntityId) const { return true; }
    void Walk(const Vector3 &way, bool isSprinting) override;
    /// Returns the objective of the sign that he follows.
    EntityId GetTask() const;
    /// Jumps when the screen shows that he can.
    void Jump(PromptId offer);
    bool TakeRounds(f32 farthest = 25);

    Vector3 mSignPlace;
    bool mWalksOn = false; // against an obstacle, to climb it

private:
    void Plan() override;
    std::vector<Vector3> PlanWay(const Vector3 &goal) const override;
    void Turn(f32 yaw, f32 pitch) override;
    void TakeWeapon(u32 gun) override;
    void SendKey(u32 key, bool isDown) override;
    void SendButton(u32 button, bool isDown) override;

    void SeeGround();
    bool Hunt();
    void WatchSigns();
    const ObjectiveMarkerClient *FindSign() const;
    void ChooseSign();
    void FollowSign();
    void Search(const Vector3 &middle, f32 radius);
    bool IsAskedToHold() const;
    void LearnPace();
    void PushStick(u32 upCode, const Vector2 &wanted, Vector2 &stick);
    void Judge();

    const Device mDevice;
    std::vector<f32> mSeenTimes; // when he saw each node of the navigation graph; below 0: never
    f32 mGroundTime = -1;

    struct Sign
    {
        EntityId mObjective = kNoEntity;
        f32 mSince = 0;
        bool mIsRead = false; // its name
    };
    std::map<EntityId, Sign> mSigns; // all existing signs, by marker
    EntityId mSign = kNoEntity;      // the one that he follows
    f32 mAskTime = -10, mClimbTime = -10;
    Vector3 mSearched;
    bool mHasReachedSign = false, mIsSearching = false;

    // Learned about the controls: radians per pixel, or per second at full deflection.
    std::map<i32, f32> mPaces; // by view mode
    Vector3 mLookBefore;
    Vector2 mSent, mRest;
    Vector2 mWanted, mLeftStick, mRightStick;

    // Reasons to complain.
    Vector3 mPlaceBefore;
    f32 mWalked = 0, mQuietTime = 0, mLongestQuiet = 0, mCameraTime = 0, mBlindTime = 0, mBulletCamTime = 0;
    u32 mAsked = 0;
};
}
