#pragma once

// Which clips a kind of character stands and goes with: a table of entries by how it aims, its stance and its speed.
// An entry has a clip, or groups of them for all directions in which one can go.
//
// To make one, fill the cells and write it. Of a group's items only the clip, its factor and the aim ranges are their
// own; the rest stands in mShared for all of them.

#include "animation/skeleton.h"

namespace Kovra
{
class Stream;

/// Stored numbers, as the three below.
enum class PoseAim : u32
{
    Aim,
    Cook, // a grenade; nothing asks for it
    Ready,
    Neutral, // the weapon hangs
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

/// Of a clip that isn't there: 0.
struct PoseClips
{
    NameHash mClip = 0;
    f32 mRateFactor = 1; // on the clip's length, when several share one cycle

    NameHash mIdleClip = 0;     // played once at the start
    NameHash mIdlePoseClip = 0; // held at a place of its own for each character

    // A change for each direction in which one can aim, held at the right place of the clip: 0 is far right or down.
    NameHash mAimYawClip = 0;
    NameHash mAimPitchClip = 0;
    NameHash mAimSecondPitchClip = 0;
    f32 mPitchRange = kPi / 2; // from the middle to an end of the clip, radians
    f32 mYawRange = kPi / 2;

    // Held at the strength of the turn, while the body turns as it goes.
    NameHash mLeanLeftClip = 0;
    NameHash mLeanRightClip = 0;

    NameHash mTurnClips[kTurnClips] = {}; // by TurnClip
    NameHash mHitReaction = 0;            // blueprint
    u32 mIdleTemplate = ~0u;              // variations after a while; ~0: none
    u32 mKept[2] = {};                    // words of data tools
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

    // Within this arc the group is preferred to others that reach here too.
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

    /// An empty group, with room for it. Null when there are four.
    PoseEntryGroup *AddGroup();

    PoseClips mClips; // without a clip when there are groups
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

/// The "pasd" chunk.
void WritePoseTable(Stream &stream, NameHash key, const PoseTable &table);

/// A start-up step.
void RegisterPoseTables();
/// A step of shut-down.
void ClearPoseTables();

/// Any thread. Takes the table over; the first one of a key stays. Null when there is no memory.
const PoseTable *StorePoseTable(NameHash key, PoseTable *table);

/// Indices beyond the table count as its last. Null when there is no such table or entry.
const PoseTableEntry *LookupPoseEntry(NameHash key, u32 aim, u32 stance, u32 speed);

/// Of the item, if the entry has that. key: speed, aim, stance, group, item. Null when there is no such entry.
const PoseClips *FindPoseClips(NameHash table, const u32 (&key)[5]);

const char *GetStanceName(u32 stance, bool coverAsPlain);
const char *GetSpeedName(u32 speed);
}
