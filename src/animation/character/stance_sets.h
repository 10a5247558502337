#pragma once

#include "animation/animation_tree.h"
#include "animation/character/stance_table.h"

namespace Kovra
{
class CharacterAnimationController;

/// Plays a character's locomotion clips: those of two neighbouring speeds, and for each speed those of two neighbouring
/// directions. All share one cycle, so that their feet touch down together.
class StanceSets
{
public:
    explicit StanceSets(CharacterAnimationController &controller) : mController(controller) {}

    struct Request
    {
        const PoseTableEntry *mLow = nullptr, *mHigh = nullptr; // the slower and the faster speed
        f32 mBlend = 0;                                         // 0 slower to 1 faster
        f32 mAngle = 0;                                         // direction of movement, radians
        f32 mFade = 0;                                          // seconds, if the entries have changed
        bool mSync = true;                                      // new clips start at the position of the old ones
        bool mHoldsPose = false;                                // the clips stay at their start
    };
    void PlayStanceSets(Request request);

    /// Makes this node the parent of new sets. Existing ones stay until other clips cover them.
    void SetParent(u32 node);
    u32 GetParent() const { return mParent; }
    void ForgetSets();
    void Reset();

    /// Returns the clips of the dominant direction and speed; null if there are none.
    const PoseClips *GetCurrentClips() const;
    AnimationClipPlayer *GetCurrentPlayer() const;

    /// A position among the directions of an entry.
    struct Place
    {
        i32 mGroup = -1, mItem = -1;
        f32 mFraction = 0;      // between this item and the next
        bool mIsInside = false; // inside the group's preferred arc
    };
    /// Finds the groups, at most two, that cover an angle. Returns how many.
    static u32 FindPlaces(const PoseTableEntry &entry, f32 angle, Place (&outPlaces)[2]);
    i32 GetCurrentGroup(u32 slot) const { return mSlots[slot].mGroup; }
    /// Prefers this group when directions are chosen next.
    void PreferGroup(i32 group) { mPreferredGroup = group; }

    /// Calls visit(player) for each locomotion clip.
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

    /// How much the body turns to each side while moving, 0 to 1.
    f32 mTurnLeft = 0, mTurnRight = 0;

private:
    struct Slot
    {
        u32 mNode = 0;
        u32 mItemNode = 0;        // parent of both clips, above those of earlier directions
        u32 mClips[2] = {};       // of two neighbouring directions
        f32 mFactors[2] = {1, 1}; // factors of their durations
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
    u32 mSetNode = 0; // parent of both slots
    const PoseTableEntry *mEntries[2] = {};
    Slot mSlots[2]; // of the slower and the faster speed
    f32 mBlend = 0;
    u32 mCurrentClip = 0;
    i32 mPreferredGroup = -1;
};
}
