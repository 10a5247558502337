#include "game/cameras/bulletcam/bullet_cam_record.h"

#include "core/streams/bit_stream.h"
#include "core/streams/packed_values.h"

#include <cstdlib>
#include <gtest/gtest.h>
#include <vector>

namespace Kovra
{
namespace
{
using Kind = BulletPathSegment::Kind;

class BulletCamRecords : public testing::Test
{
protected:
    void SetUp() override { ASSERT_TRUE(SetPositionBitWidths(kPlayPositionWidths)); }
    void TearDown() override { SetPositionBitWidths({}); }
};

BulletCamRecord MakeRecord()
{
    BulletCamRecord record;
    record.mShooter = 10'000'100;
    record.mSegmentCount = 4;
    record.mSegments[0] = {.mPoint = {1, -1.5f, 2}, .mKind = Kind::Start};
    record.mSegments[1] = {.mPoint = {5, -1, 20}, .mKind = Kind::Ricochet};
    record.mSegments[2] = {.mPoint = {6, -1.25f, 30},
                           .mKind = Kind::Entry,
                           .mIsTrigger = true,
                           .mKills = true,
                           .mBone = 7,
                           .mTarget = 10'000'200,
                           .mTargetPosition = {6, 0, 30.5f}};
    record.mSegments[3] = {.mPoint = {6, -1.25f, 31}, .mKind = Kind::Exit, .mTarget = 10'000'200};
    record.mScore = 120;
    record.mBlueprint = HashName("Rifle");
    record.mStages = {1, 3, 2, 1};
    record.mDropsStartUp = true;
    record.mPartCount = 2;
    record.mParts[0] = HashName("Skull");
    record.mParts[1] = HashName("Ribs");
    record.mPoseCount = 1;
    BulletCamAnimState &pose = record.mPoses[0];
    pose.mNodeCount = 4;
    pose.mNodes[0] = {.mPriority = 128, .mIsBlend = true, .mChildCount = 2};
    pose.mNodes[1] = {.mFlags = 0x10001, .mPriority = 0x30000, .mClip = HashName("Walk"), .mPosition = 0.25f};
    pose.mNodes[2] = {
        .mFlags = 1, .mPriority = 0x3000, .mIsBlend = true, .mChildCount = 1, .mWeight = 0.5f, .mLinkFlags = 2};
    pose.mNodes[3] = {.mFlags = 1, .mPriority = 256, .mClip = HashName("Flinch"), .mDuration = 2};
    return record;
}

std::vector<u8> Write(const BulletCamRecord &record)
{
    u8 buffer[kLargestBulletCamRecord];
    BitWriter writer(buffer);
    EXPECT_TRUE(WriteBulletCamRecord(writer, record));
    const Span<const u8> bytes = writer.GetBitStreamBytes();
    return {bytes.mData, bytes.mData + bytes.mCount};
}

bool Read(const std::vector<u8> &bytes, BulletCamRecord &outRecord)
{
    BitReader reader(bytes.data(), static_cast<u32>(bytes.size()));
    return ReadBulletCamRecord(reader, outRecord);
}
}

TEST_F(BulletCamRecords, OtherMachinesGetTheShotAsItWas)
{
    const BulletCamRecord sent = MakeRecord();
    BulletCamRecord record;
    ASSERT_TRUE(Read(Write(sent), record));
    EXPECT_EQ(record.mShooter, sent.mShooter);
    ASSERT_EQ(record.mSegmentCount, 4u);
    const BulletPathSegment &hit = record.mSegments[2];
    EXPECT_LT(Length3(hit.mPoint - sent.mSegments[2].mPoint), 0.02f);
    EXPECT_LT(Length3(hit.mTargetPosition - sent.mSegments[2].mTargetPosition), 0.02f);
    EXPECT_TRUE(hit.mKind == Kind::Entry && hit.mIsTrigger && hit.mKills);
    EXPECT_EQ(hit.mBone, 7);
    EXPECT_EQ(hit.mTarget, 10'000'200u);
    EXPECT_EQ(record.mSegments[3].mBone, -1);
    EXPECT_EQ(record.mScore, 120);
    EXPECT_EQ(record.mBlueprint, sent.mBlueprint);
    EXPECT_EQ(record.mStages.mStartUp, 3u);
    EXPECT_EQ(record.mStages.mHit, 1u);
    EXPECT_TRUE(record.mDropsStartUp);
    EXPECT_EQ(record.mParts[1], sent.mParts[1]);
    ASSERT_EQ(record.mPoseCount, 1u);
    ASSERT_EQ(record.mPoses[0].mNodeCount, 4u);
    for (u32 i = 0; i < 4; ++i)
    {
        const BulletCamAnimState::Node &node = record.mPoses[0].mNodes[i], &original = sent.mPoses[0].mNodes[i];
        EXPECT_EQ(node.mFlags, original.mFlags) << i;
        EXPECT_EQ(node.mPriority, original.mPriority) << i;
        EXPECT_EQ(node.mIsBlend, original.mIsBlend) << i;
        EXPECT_EQ(node.mChildCount, original.mChildCount) << i;
        EXPECT_EQ(node.mClip, original.mClip) << i;
        EXPECT_EQ(node.mDuration, original.mDuration) << i;
        EXPECT_EQ(node.mPosition, original.mPosition) << i;
        EXPECT_EQ(node.mWeight, original.mWeight) << i;
        EXPECT_EQ(node.mLinkFlags, original.mLinkFlags) << i;
    }
}

TEST_F(BulletCamRecords, DamagedOnesAreRefused)
{
    const std::vector<u8> whole = Write(MakeRecord());
    for (size_t size = 0; size < whole.size(); ++size)
    {
        BulletCamRecord record;
        EXPECT_FALSE(Read({whole.begin(), whole.begin() + static_cast<ptrdiff_t>(size)}, record)) << size;
    }
    for (u32 i = 0; i < whole.size() * 8; ++i) // nothing but values of their range, whatever comes
    {
        std::vector<u8> changed = whole;
        changed[i / 8] ^= static_cast<u8>(1 << i % 8);
        BulletCamRecord record;
        if (Read(changed, record))
        {
            EXPECT_LE(record.mSegmentCount, kMostBulletSegments);
            EXPECT_LE(record.mPartCount, BulletCamRecord::kMostParts);
        }
    }
    BulletCamRecord longest = MakeRecord();
    longest.mSegmentCount = kMostBulletSegments;
    for (BulletPathSegment &segment : longest.mSegments)
    {
        segment = longest.mSegments[2];
    }
    EXPECT_LT(Write(longest).size(), kLargestBulletCamRecord);
}
}
