#include "game/cameras/bulletcam/bullet_cam_record.h"

#include "core/streams/packed_values.h"
#include "entity/messages/message_router.h"

#include <algorithm>

namespace Kovra
{
using Kind = BulletPathSegment::Kind;

static constexpr u32 kNoZone = 78; // stored in 7 bits
static constexpr u32 kStateCountBits = 3;

static bool IsOfBody(const BulletPathSegment &segment)
{
    return segment.mKind == Kind::Entry || segment.mKind == Kind::Exit;
}

static void WriteSegment(BitWriter &writer, const BulletPathSegment &segment)
{
    WritePackedPosition(writer, segment.mPoint);
    writer.PackBits(u32(segment.mKind), 3);
    writer.PackBits(u32(segment.mBone) < kNoZone ? u32(segment.mBone) : kNoZone, 7);
    writer.WriteBool(segment.mIsTrigger);
    writer.WriteBool(segment.mKills);
    if (segment.mKind == Kind::Surface || segment.mKind == Kind::Ricochet)
    {
        writer.WriteOptionalInt32(0);
    }
    if (!IsOfBody(segment))
    {
        return;
    }
    WriteEntityIdBits(writer, segment.mTarget);
    writer.WriteBool(true); // the bullet's path within the body
    WritePackedPosition(writer, segment.mTargetPosition);
    for (u32 value = 0; value < 6; ++value) // zones, effects and parts: each machine finds them itself
    {
        writer.WriteOptionalInt32(0);
    }
    writer.PackBits(0, 16); // points within the body
}

/// Skips points within the body, which other senders may include, but this game doesn't show.
static bool SkipInnerPoints(BitReader &reader)
{
    for (u32 count = reader.ReadBits(16); count > 0 && !reader.HasFailed(); --count)
    {
        ReadPackedPosition(reader);
        ReadDirectionBits(reader);
        reader.ReadOptionalInt32();
        reader.ReadIndexPlusOne();
        ReadPackedFloat(reader);
        reader.ReadBool();
    }
    return !reader.HasFailed();
}

static bool ReadSegment(BitReader &reader, BulletPathSegment &segment)
{
    segment.mPoint = ReadPackedPosition(reader);
    segment.mKind = Kind(reader.ReadBits(3));
    const u32 zone = reader.ReadBits(7);
    segment.mBone = zone < kNoZone ? i32(zone) : -1;
    segment.mIsTrigger = reader.ReadBool();
    segment.mKills = reader.ReadBool();
    if (segment.mKind == Kind::Surface || segment.mKind == Kind::Ricochet)
    {
        reader.ReadOptionalInt32();
    }
    if (!IsOfBody(segment))
    {
        return segment.mKind >= Kind::Start && segment.mKind <= Kind::Exit;
    }
    segment.mTarget = ReadEntityIdBits(reader);
    segment.mTargetPosition = segment.mPoint;
    if (!reader.ReadBool())
    {
        return true;
    }
    segment.mTargetPosition = ReadPackedPosition(reader);
    for (u32 value = 0; value < 6; ++value)
    {
        reader.ReadOptionalInt32();
    }
    return SkipInnerPoints(reader);
}

bool WriteBulletCamRecord(BitWriter &writer, const BulletCamRecord &record)
{
    WriteEntityIdBits(writer, record.mShooter);
    writer.PackBits(record.mSegmentCount, 5);
    for (u32 i = 0; i < record.mSegmentCount; ++i)
    {
        WriteSegment(writer, record.mSegments[i]);
    }
    WritePackedFloat(writer, record.mScore);
    writer.WriteOptionalInt32(record.mBlueprint);
    for (const u32 number :
         {record.mStages.mSequence, record.mStages.mStartUp, record.mStages.mTravel, record.mStages.mHit})
    {
        writer.PackBits(number, 6);
    }
    writer.WriteBool(record.mDropsStartUp);
    writer.PackBits(record.mPartCount, 4);
    for (u32 i = 0; i < record.mPartCount; ++i)
    {
        writer.WriteOptionalInt32(record.mParts[i]);
    }
    writer.PackBits(record.mPoseCount, kStateCountBits);
    for (u32 i = 0; i < record.mPoseCount; ++i)
    {
        WriteBulletCamAnimState(writer, record.mPoses[i]);
    }
    return !writer.HasOverflowed();
}

void SendBulletCamRecord(BulletCamRecord &record)
{
    u8 buffer[kLargestBulletCamRecord];
    BitWriter writer(buffer);
    while (!WriteBulletCamRecord(writer, record))
    {
        if (record.mPoseCount == 0)
        {
            return;
        }
        --record.mPoseCount; // better without the victim's pose than not at all
        writer.ResetBitWriter();
    }
    const Span<const u8> bytes = writer.GetBitStreamBytes();
    if (EntityMessage *message = CreateEntityMessage(MessageId::BulletCamRecord, bytes.mCount))
    {
        __builtin_memcpy(message->mPayload, bytes.mData, bytes.mCount);
        message->mAddress = ToGameSystem;
        message->mSecondId = record.mShooter;
        message->mReliable = true;
        PostEntityMessage(message);
    }
}

void SendBulletCamEnd(EntityId shooter)
{
    BulletCamRecord end;
    end.mShooter = shooter;
    SendBulletCamRecord(end);
}

bool ReadBulletCamRecord(BitReader &reader, BulletCamRecord &outRecord)
{
    BulletCamRecord &record = outRecord;
    record.mShooter = ReadEntityIdBits(reader);
    record.mSegmentCount = reader.ReadBits(5);
    if (record.mSegmentCount > kMostBulletSegments)
    {
        return false;
    }
    for (u32 i = 0; i < record.mSegmentCount; ++i)
    {
        if (!ReadSegment(reader, record.mSegments[i]))
        {
            return false;
        }
    }
    record.mScore = ReadPackedFloat(reader);
    record.mBlueprint = reader.ReadOptionalInt32();
    for (u32 *number :
         {&record.mStages.mSequence, &record.mStages.mStartUp, &record.mStages.mTravel, &record.mStages.mHit})
    {
        *number = reader.ReadBits(6);
    }
    record.mDropsStartUp = reader.ReadBool();
    record.mPartCount = reader.ReadBits(4);
    if (record.mPartCount > BulletCamRecord::kMostParts)
    {
        return false;
    }
    for (u32 i = 0; i < record.mPartCount; ++i)
    {
        record.mParts[i] = reader.ReadOptionalInt32();
    }
    record.mPoseCount = reader.ReadBits(kStateCountBits);
    if (record.mPoseCount > BulletCamRecord::kMostPoses)
    {
        return false;
    }
    for (u32 i = 0; i < record.mPoseCount; ++i)
    {
        if (!ReadBulletCamAnimState(reader, record.mPoses[i]))
        {
            return false;
        }
    }
    return !reader.HasFailed();
}
}
