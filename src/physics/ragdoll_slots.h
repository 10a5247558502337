#pragma once

// Limits the number of ragdolls, because they cost time. Characters and loose pieces hold theirs through slots: at most
// 50 exist, and 20 of them stay; the others fade out, the least important first.
//
//     mRagdoll = CreateRagdollSlot({.mEntity = GetId(), .mDefinition = definition, .mBones = bones, ...});
//     if (RagdollSlot *slot = FindRagdollSlot(mRagdoll)) // in each frame: it may have been removed
//     {
//         const f32 opacity = UpdateRagdollSlot(*slot);
//         GetRagdollPose(*GetRagdollOfSlot(*slot), bones);
//     }
//     ReleaseRagdollSlot(mRagdoll, false);
//
// Main thread.

#include "physics/ragdoll.h"

namespace Kovra
{
/// Unique for each slot, and never reused.
using RagdollHandle = i32;
inline constexpr RagdollHandle kNoRagdollSlot = 0;

inline constexpr u32 kMostRagdollSlots = 50;
inline constexpr u32 kMostLastingRagdolls = 20;

enum RagdollSlotFlag : u32
{
    RagdollSlotSeen = 0x1,            // when a ragdoll to remove was last searched for
    RagdollSlotDestroysEntity = 0x8,  // when the slot is removed
    RagdollSlotDestroysClient = 0x10, // and the client object here
    RagdollSlotFades = 0x20,          // by itself, after it has rested for mRestDelay
    RagdollSlotProtected = 0x40,      // removed last
};

struct RagdollSlot
{
    bool IsFading() const { return mFadeTimer >= 0; }

    RagdollHandle mHandle = kNoRagdollSlot;
    i32 mRagdoll = kNoIndex;
    EntityId mEntity = kNoEntity; // its client object follows the ragdoll
    i32 mPriority = 0;            // lower ones are removed first
    u32 mFlags = RagdollSlotFades;

    // Game seconds. Timers count down; below 0 they are off.
    f32 mFadeLength = 1;
    f32 mFadeTimer = -1;
    f32 mRestDelay = -1; // below 0 it never fades by itself
    f32 mRestTimer = -1;
    u32 mNextVisibilityTest = 0;
};

struct RagdollRequest
{
    EntityId mEntity = kNoEntity;
    i32 mPriority = 0;
    const RagdollDefinition *mDefinition = nullptr;
    Span<const BodyPlace> mBones;       // as for CreateRagdoll
    Span<const BodyPlace> mBonesBefore; // their places mTimeBefore seconds ago: their motion continues
    f32 mTimeBefore = 0;                // 0: the bones were at rest
    Vector3 mVelocity;                  // of the whole ragdoll, in addition
    Vector3 mImpulse;                   // of a hit at mImpulsePoint, in kilogram metres per second
    Vector3 mImpulsePoint;
    bool mIsProtected = false;
    EntityId mSparedEntity = kNoEntity; // the entity whose ragdoll isn't removed for it
};

/// Returns kNoRagdollSlot without a definition, if out of memory, or if no other ragdoll may be removed for it.
[[nodiscard]] RagdollHandle CreateRagdollSlot(const RagdollRequest &request);
/// Removes the slot and its ragdoll. keepsFlags: if false, neither the entity nor the client object is destroyed.
/// Returns false if there is no such slot.
bool ReleaseRagdollSlot(RagdollHandle handle, bool keepsFlags);
/// Returns null if there is no such slot any more.
RagdollSlot *FindRagdollSlot(RagdollHandle handle);
Ragdoll *GetRagdollOfSlot(const RagdollSlot &slot);
u32 GetRagdollSlotCount();

/// Called once a frame by its owner: moves the client object to the ragdoll and counts the timers. Returns the opacity
/// of the model, 0 to 1; at 0 the slot has been removed.
f32 UpdateRagdollSlot(RagdollSlot &slot);
bool IsRagdollVisible(RagdollSlot &slot);
bool IsRagdollSeenInAnyView(RagdollSlot &slot);

/// Returns whether a should be removed before b. prefersFading: one that fades already goes first, else one that
/// doesn't.
bool IsLessImportant(const RagdollSlot &a, const RagdollSlot *b, bool prefersFading);
/// Deletes the least important ragdoll, or starts its fade. Returns false if there is none except the spared entity's.
bool RetireRagdoll(bool deletesNow, bool onlyMoving, EntityId sparedEntity);

/// A character who lies as a ragdoll. It is added when it falls, and releases its ragdoll on request.
class RagdolledCharacter
{
public:
    /// Returns whether the character is dead, needn't be kept, and is in no state that needs the ragdoll.
    virtual bool MayGiveRagdollUp() const = 0;
    virtual void ReleaseCharacterRagdoll() = 0;
    /// Returns whether a player would see the character vanish.
    virtual bool IsSeen() const { return false; }

    f32 mRagdolledTime = 0; // game time
    f32 mDisturbedTime = 0; // when somebody last interacted with the character

protected:
    ~RagdolledCharacter() = default;
};

void AddRagdolledCharacter(RagdolledCharacter &character);
void RemoveRagdolledCharacter(RagdolledCharacter &character);

/// Releases characters that have lain long enough and that nobody sees; sooner if there are many. force: also those
/// that are seen, or were disturbed lately.
void ReleaseIdleRagdolls(bool force);

/// Task of each frame in a level: releases idle ragdolls once a second.
void RagdollTask();
/// Call it between levels.
void ReleaseAllRagdollSlots();
}
