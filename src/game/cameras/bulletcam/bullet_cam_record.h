#pragma once

// Data with which other machines show a bullet camera as the shooter sees it: the path of his bullet, and all random
// choices. Payload of MessageId::BulletCamRecord, whose layout can't change.

#include "core/text/name_hash.h"
#include "game/cameras/bulletcam/path_segments.h"
#include "game/cameras/bulletcam/victim_pose.h"

namespace Kovra
{
class BitReader;
class BitWriter;

/// Indices in the lists of blueprints, from 1. 0: none was chosen.
struct StageNumbers
{
    u32 mSequence = 0; // of the set of shots
    u32 mStartUp = 0, mTravel = 0, mHit = 0;
};

struct BulletCamRecord
{
    static constexpr u32 kMostParts = 10;
    static constexpr u32 kMostPoses = 4;

    EntityId mShooter = kNoEntity;
    u32 mSegmentCount = 0;
    BulletPathSegment mSegments[kMostBulletSegments];
    f32 mScore = 0;
    NameHash mBlueprint = 0; // the set of shots
    StageNumbers mStages;
    bool mDropsStartUp = false;
    u32 mPartCount = 0;
    NameHash mParts[kMostParts] = {}; // of the victim
    u32 mPoseCount = 0;
    BulletCamAnimState mPoses[kMostPoses]; // of killed victims, in the path's order
};

inline constexpr u32 kLargestBulletCamRecord = 1024; // bytes

/// Returns false if the record doesn't fit into the stream.
[[nodiscard]] bool WriteBulletCamRecord(BitWriter &writer, const BulletCamRecord &record);
/// Returns false if the record is damaged.
[[nodiscard]] bool ReadBulletCamRecord(BitReader &reader, BulletCamRecord &outRecord);
/// Sends the record to all other machines. Removes from it what doesn't fit.
void SendBulletCamRecord(BulletCamRecord &record);
/// Tells all other machines that the shooter's bullet camera was cut short: sends a record without a path.
void SendBulletCamEnd(EntityId shooter);
}
