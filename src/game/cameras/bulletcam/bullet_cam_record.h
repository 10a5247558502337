#pragma once

// What other machines need to show a bullet camera as the shooter sees it: the way of his bullet, and all that chance
// has chosen for it. Payload of MessageId::BulletCamRecord, whose layout can't change.

#include "core/text/name_hash.h"
#include "game/cameras/bulletcam/path_segments.h"
#include "game/cameras/bulletcam/victim_pose.h"

namespace Kovra
{
class BitReader;
class BitWriter;

/// Places in the lists of blueprints, from 1. 0: none was chosen.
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
    BulletCamAnimState mPoses[kMostPoses]; // of those who are killed, in the path's order
};

inline constexpr u32 kLargestBulletCamRecord = 1024; // bytes

/// False when it doesn't fit into the stream.
[[nodiscard]] bool WriteBulletCamRecord(BitWriter &writer, const BulletCamRecord &record);
/// False when it is damaged.
[[nodiscard]] bool ReadBulletCamRecord(BitReader &reader, BulletCamRecord &outRecord);
/// To all other machines. What has no room is taken out of it.
void SendBulletCamRecord(BulletCamRecord &record);
/// His has ended before its time: a record without a way.
void SendBulletCamEnd(EntityId shooter);
}
