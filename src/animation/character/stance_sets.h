#pragma once

#include "animation/animation_tree.h"
#include "animation/character/stance_table.h"

namespace Kovra
{
class CharacterAnimationController;

/// The clips with which a character stands and goes: those of two neighbouring speeds, for each of them those of two
/// neighbouring directions. All run in one cycle, so that their feet come down together.
class StanceSets
{
public:
    explicit StanceSets(CharacterAnimationController &controller) : mController(controller) {}

    struct Request
    {
        const PoseTableEntry *mLow = nullptr, *mHigh = nullptr; // the slower and the faster speed
        f32 mBlend = 0;                                         // 0 to 1, from one to the other
        f32 mAngle = 0;                                         // where it goes, radians
        f32 mFade = 0;                                          // seconds, when the entries are others than before
        bool mSync = true;                                      // new clips begin where the old ones are
        bool mHoldsPose = false;                                // they stay at their beginning
    };
    void PlayStanceSets(Request request);

    /// New sets are built under this node from now on; what stands remains to whoever covers it.
    void SetParent(u32 node);
    u32 GetParent() const { return mParent; }
    void ForgetSets();
    void Reset();

    /// Of the direction and speed that count most. Null without any.
    const PoseClips *GetCurrentClips() const;
    AnimationClipPlayer *GetCurrentPlayer() const;

    /// Of the speed that counts most: where a transition can lead.
    struct Place
    {
        i32 mGroup = -1, mItem = -1;
        f32 mFraction = 0;      // from this item to the next
        bool mIsInside = false; // the group's own arc
    };
    /// At most two: what is drawn with the last clips reaches a little further than what begins anew. Returns how many.
    static u32 FindPlaces(const PoseTableEntry &entry, f32 angle, Place (&outPlaces)[2]);
    i32 GetCurrentGroup(u32 slot) const { return mSlots[slot].mGroup; }
    /// The next time directions are chosen, this group is preferred.
    void PreferGroup(i32 group) { mPreferredGroup = group; }

    /// Calls visit(player) for each clip of standing and going.
    template <class Visit>
    void VisitPlayers(Visit &&visit) const
    {
        for (const Slot &slot : mSlots)
        {
            for (u32 id : slot.mClips)
            {
                if (AnimationClipPlayer *player = FindPlayer(id))
                {
                    visit(*player);
                }
            }
        }
    }

    /// 0 to 1: how much the body turns to each side as it goes.
    f32 mTurnLeft = 0, mTurnRight = 0;

private:
    struct Slot
    {
        u32 mNode = 0;
        u32 mItemNode = 0;        // holds both clips, over those of earlier directions
        u32 mClips[2] = {};       // of two neighbouring directions
        f32 mFactors[2] = {1, 1}; // on their lengths
        u32 mLeans[2] = {};
        f32 mFraction = 0;
        i32 mGroup = -1, mItem = -1, mPreviousGroup = -1;
    };

    AnimationClipPlayer *FindPlayer(u32 id) const;
    f32 GetPhase() const;
    void Rebuild(const Request &request);
    void Reuse(const Request &request);
    void RemoveSlot(Slot &slot);
    void FillSlots(const Request &request);
    void BuildSlot(u32 index, const PoseTableEntry &entry, f32 phase);
    void SelectDirectionalClips(const Request &request);
    void ChooseDirection(u32 index, const Request &request);
    f32 GetSwitchTimeLeft(const Slot &slot) const;
    void SwitchDirectionalItems(u32 index, const PoseTableEntry &entry, const Place &place, f32 switchTime);
    u32 PlayMainClip(const PoseClips &clips, AnimationWeightModifier *link, AnimationBlendNode *parent, f32 phase);
    void PlayLeans(Slot &slot, const PoseClips &clips, AnimationBlendNode *parent, bool fadesWithDistance);
    void UpdateLeans();
    void MarkDominantClip();
    void MatchCycles();
    f32 GetCycle(u32 index) const;

    CharacterAnimationController &mController;
    u32 mParent = 0;
    u32 mSetNode = 0; // holds both slots
    const PoseTableEntry *mEntries[2] = {};
    Slot mSlots[2]; // of the slower and the faster speed
    f32 mBlend = 0;
    u32 mCurrentClip = 0;
    i32 mPreferredGroup = -1;
};
}
