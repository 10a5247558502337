#pragma once

// Plays the fort as somebody does who has never been there: with the keys and the mouse, or with a pad, and by what the
// picture shows him. He follows the signs of the objectives over ground that he has seen, and asks for a sign that he
// has lost. What he thinks of in a fight is the fighter's.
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
    /// What he would complain of.
    std::string Describe() const;

    bool mTakesRounds = true;

protected:
    /// What the texts of objectives say beyond their signs. False: nothing.
    virtual bool DoAsTold();
    virtual bool IsToldToHunt() const;
    /// Else he knows that there is nothing for him to do.
    virtual bool MakesSense(EntityId) const { return true; }
    void Walk(const Vector3 &way, bool isSprinting) override;
    /// Of the sign that he follows.
    EntityId GetTask() const;
    /// When the picture says that he can.
    void Jump(PromptId offer);
    bool TakeRounds(f32 farthest = 25);

    Vector3 mSignPlace;
    bool mWalksOn = false; // against what stands there, to climb on it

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
    std::vector<f32> mSeenTimes; // of the nodes of the navigation graph; below 0: never
    f32 mGroundTime = -1;

    struct Sign
    {
        EntityId mObjective = kNoEntity;
        f32 mSince = 0;
    };
    std::map<EntityId, Sign> mSigns; // those that there are, by marker
    EntityId mSign = kNoEntity;      // that he follows
    f32 mAskTime = -10, mClimbTime = -10;
    Vector3 mSearched;
    bool mHasReachedSign = false, mIsSearching = false;

    // What his hand has learned: radians for a pixel, or a second at full deflection.
    std::map<i32, f32> mPaces; // by view mode
    Vector3 mLookBefore;
    Vector2 mSent, mRest;
    Vector2 mWanted, mLeftStick, mRightStick;

    // What he would complain of.
    Vector3 mPlaceBefore;
    f32 mWalked = 0, mQuietTime = 0, mLongestQuiet = 0, mCameraTime = 0, mBlindTime = 0, mBulletCamTime = 0;
    u32 mAsked = 0;
};
}
