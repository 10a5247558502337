#pragma once

// Who lies about. Ragdolls cost time, so characters and loose pieces hold theirs through slots: at most 50 exist, and
// 20 of them stay; the others fade out, the least important first.
//
//     mRagdoll = CreateRagdollSlot({.mEntity = GetId(), .mDefinition = definition, .mBones = bones, ...});
//     if (RagdollSlot *slot = FindRagdollSlot(mRagdoll)) // in each frame: it may have gone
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
/// Each slot has its own, and none has one again.
using RagdollHandle = i32;
inline constexpr RagdollHandle kNoRagdollSlot = 0;

inline constexpr u32 kMostRagdollSlots = 50;
inline constexpr u32 kMostLastingRagdolls = 20;

enum RagdollSlotFlag : u32
{
    RagdollSlotSeen = 0x1,            // when it was last looked for one to give up
    RagdollSlotDestroysEntity = 0x8,  // when it goes
    RagdollSlotDestroysClient = 0x10, // and the client object here
    RagdollSlotFades = 0x20,          // by itself, after it has rested for mRestDelay
    RagdollSlotProtected = 0x40,      // given up last
};

struct RagdollSlot
{
    bool IsFading() const { return mFadeTimer >= 0; }

    RagdollHandle mHandle = kNoRagdollSlot;
    i32 mRagdoll = kNoIndex;
    EntityId mEntity = kNoEntity; // whose client object goes where the ragdoll is
    i32 mPriority = 0;            // lower ones are given up first
    u32 mFlags = RagdollSlotFades;

    // Game seconds; timers run down, and below 0 they don't run.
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
    Span<const BodyPlace> mBonesBefore; // where they were mTimeBefore seconds ago: they go on so
    f32 mTimeBefore = 0;                // 0: they hung still
    Vector3 mVelocity;                  // that all of it has besides
    Vector3 mImpulse;                   // of a hit at mImpulsePoint, in kilogram metres per second
    Vector3 mImpulsePoint;
    bool mIsProtected = false;
    EntityId mSparedEntity = kNoEntity; // whose ragdoll isn't given up for it
};

/// kNoRagdollSlot when there is no definition, no memory, or none that may be given up for it.
[[nodiscard]] RagdollHandle CreateRagdollSlot(const RagdollRequest &request);
/// With its ragdoll. keepsFlags: else it destroys neither entity nor client object. False when there is none.
bool ReleaseRagdollSlot(RagdollHandle handle, bool keepsFlags);
/// Null when there is none, or no longer.
RagdollSlot *FindRagdollSlot(RagdollHandle handle);
Ragdoll *GetRagdollOfSlot(const RagdollSlot &slot);
u32 GetRagdollSlotCount();

/// Once a frame, by its owner: takes the client object to the ragdoll and counts the timers. How much of the model is
/// to be seen, 0 to 1; at 0 the slot is gone.
f32 UpdateRagdollSlot(RagdollSlot &slot);
bool IsRagdollVisible(RagdollSlot &slot);
bool IsRagdollSeenInAnyView(RagdollSlot &slot);

/// Whether a is to be given up before b. prefersFading: one that fades already, else one that doesn't.
bool IsLessImportant(const RagdollSlot &a, const RagdollSlot *b, bool prefersFading);
/// Deletes the least important ragdoll, or begins its fade. False when there is none but the spared one's.
bool RetireRagdoll(bool deletesNow, bool onlyMoving, EntityId sparedEntity);

/// A character who lies as a ragdoll. He enters himself when he falls, and gives his ragdoll up when he is asked to.
class RagdolledCharacter
{
public:
    /// Dead, not to be kept, and in no state that needs it.
    virtual bool MayGiveRagdollUp() const = 0;
    virtual void ReleaseCharacterRagdoll() = 0;
    /// Somebody would see him vanish.
    virtual bool IsSeen() const { return false; }

    f32 mRagdolledTime = 0; // game time
    f32 mDisturbedTime = 0; // when somebody last had to do with him

protected:
    ~RagdolledCharacter() = default;
};

void AddRagdolledCharacter(RagdolledCharacter &character);
void RemoveRagdolledCharacter(RagdolledCharacter &character);

/// Whoever has lain long enough goes once nobody looks; sooner when many lie about. force: also if he is seen, or was
/// disturbed lately.
void ReleaseIdleRagdolls(bool force);

/// Task of each frame in a level: does so once a second.
void RagdollTask();
/// Between levels.
void ReleaseAllRagdollSlots();
}
