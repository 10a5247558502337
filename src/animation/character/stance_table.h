#pragma once

// The locomotion clips of a kind of character: a table of entries by aim, stance and speed. An entry has a single clip,
// or groups of clips for all directions of movement.
//
// To make one, fill the cells and write it. A group's items have their own clip, rate factor and aim ranges; the rest
// is in mShared for all of them.

#include "animation/skeleton.h"

namespace Kovra
{
class Stream;

/// Values are stored, as are those of the next three.
enum class PoseAim : u32
{
    Aim,
    Cook, // a grenade; unused
    Ready,
    Neutral, // weapon lowered
};
inline constexpr u32 kPoseAims = 4;

enum class PoseStance : u32
{
    Stand,
    Crouch,
    Prone,
    Cover,
    CoverFaceLeft,
    CoverFaceRight,
    Incapacitated,
    Patrol,
    CarryingBody,
    BeingCarried,
    CrouchHigh,
};
inline constexpr u32 kPoseStances = 11;

enum class PoseSpeed : u32
{
    Idle,
    Slow,
    Medium,
    Fast,
};
inline constexpr u32 kPoseSpeeds = 4;

constexpr bool IsCoverPose(PoseStance stance)
{
    return stance == PoseStance::Cover || stance == PoseStance::CoverFaceLeft || stance == PoseStance::CoverFaceRight;
}

/// Clips that turn on the spot.
enum class TurnClip : u32
{
    SmallLeft,
    SmallRight,
    LargeLeft,
    LargeRight,
    AboutLeft,
    AboutRight,
};
inline constexpr u32 kTurnClips = 6;

/// Missing clips are 0.
struct PoseClips
{
    NameHash mClip = 0;
    f32 mRateFactor = 1; // factor of the clip's duration, if several share one cycle

    NameHash mIdleClip = 0;     // played once at the start
    NameHash mIdlePoseClip = 0; // held at a random position for each character

    // Additive clips for aiming, held at the position of the aim's angle: 0 is far right or down.
    NameHash mAimYawClip = 0;
    NameHash mAimPitchClip = 0;
    NameHash mAimSecondPitchClip = 0;
    f32 mPitchRange = kPi / 2; // radians from the middle of the clip to either end
    f32 mYawRange = kPi / 2;

    // Held at the position of the turn's strength, while the body turns as it moves.
    NameHash mLeanLeftClip = 0;
    NameHash mLeanRightClip = 0;

    NameHash mTurnClips[kTurnClips] = {}; // by TurnClip
    NameHash mHitReaction = 0;            // blueprint
    u32 mIdleTemplate = ~0u;              // variations after a while; ~0: none
    u32 mKept[2] = {};                    // used by data tools
};

struct PoseEntryGroup
{
    static constexpr u32 kMostItems = 5;

    struct Item
    {
        f32 mAngle = 0; // radians, where 0 is ahead and more is to the right; ascending around the circle
        u32 mKept = 0;
        PoseClips mClips;
    };

    // Within this arc the group is preferred to others that overlap it.
    f32 mStart = 0, mEnd = 0;
    PoseClips mShared;
    u32 mItemCount = 0;
    Item mItems[kMostItems];
};

struct PoseTableEntry
{
    static constexpr u32 kMostGroups = 4;

    PoseTableEntry() = default;
    ~PoseTableEntry();
    PoseTableEntry(const PoseTableEntry &) = delete;
    PoseTableEntry &operator=(const PoseTableEntry &) = delete;

    /// Adds an empty group. Returns null if there are already four.
    PoseEntryGroup *AddGroup();

    PoseClips mClips; // has no clip if there are groups
    u32 mKept = 0;
    u32 mGroupCount = 0;
    PoseEntryGroup *mGroups[kMostGroups] = {};
};

struct PoseTable
{
    PoseTable() = default;
    ~PoseTable();
    PoseTable(const PoseTable &) = delete;
    PoseTable &operator=(const PoseTable &) = delete;

    PoseTableEntry *&At(PoseAim aim, PoseStance stance, PoseSpeed speed)
    {
        return mEntries[u32(aim)][u32(stance)][u32(speed)];
    }

    PoseTableEntry *mEntries[kPoseAims][kPoseStances][kPoseSpeeds] = {}; // owned; null: none
};

/// Writes the "pasd" chunk.
void WritePoseTable(Stream &stream, NameHash key, const PoseTable &table);

/// A step of start-up.
void RegisterPoseTables();
/// A step of shut-down.
void ClearPoseTables();

/// Takes ownership of the table; the first one of a key stays. Returns null if out of memory. Thread-safe.
const PoseTable *StorePoseTable(NameHash key, PoseTable *table);

/// Clamps indices to the table. Returns null if there is no such table or entry.
const PoseTableEntry *LookupPoseEntry(NameHash key, u32 aim, u32 stance, u32 speed);

/// Returns the clips of the item, or of the entry if it has no such item. key: speed, aim, stance, group, item. Returns
/// null if there is no such entry.
const PoseClips *FindPoseClips(NameHash table, const u32 (&key)[5]);

const char *GetStanceName(u32 stance);
const char *GetSpeedName(u32 speed);
}
