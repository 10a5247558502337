// Data that the host sends to all other machines. Both ends are this program, so the expected sizes fix the format.

#include "game/objects/host_records.h"

#include "core/streams/packed_values.h"
#include "game/weapons/shot_trails.h"
#include "play/game_settings.h"
#include "tests/entity/entity_fixture.h"

#include <vector>

namespace Kovra
{
namespace
{
class HostRecords : public testing::Test
{
protected:
    void SetUp() override { ASSERT_TRUE(SetPositionBitWidths(kPlayPositionWidths)); }
    void TearDown() override { SetPositionBitWidths({}); }

    static constexpr u32 kPositionBits = 14 + 12 + 13 + 3 * 6 + 3;

    u8 mBuffer[256] = {};
    BitWriter mWriter{mBuffer};
};
}

TEST_F(HostRecords, EffectEvents)
{
    constexpr f32 kTurn = 2 * kPi;
    const EffectEvent plain = {
        .mEffect = 0x12345678, .mVariant = 100, .mScale = 1.005f, .mPosition = {10, -2, 3}, .mDirection = {0, -1, 0}};
    WriteEffectEvent(mWriter, plain);
    EXPECT_EQ(mWriter.GetBitCount(), 32 + 7 + 1 + 1 + kPositionBits + 16 + 1);
    EffectEvent turned = plain;
    turned.mScale = 2;
    turned.mAngle = -kPi / 2;
    turned.mSide = {1, 0, 0};
    WriteEffectEvent(mWriter, turned);

    BitReader reader(mBuffer, sizeof(mBuffer));
    const EffectEvent first = ReadEffectEvent(reader);
    EXPECT_EQ(first.mEffect, plain.mEffect);
    EXPECT_EQ(first.mVariant, 100);
    EXPECT_EQ(first.mScale, 1);
    EXPECT_EQ(first.mAngle, 0);
    EXPECT_LT(Length3(first.mPosition - plain.mPosition), 0.03f);
    EXPECT_GT(Dot3(first.mDirection, plain.mDirection), 0.99f);
    EXPECT_EQ(Length3(first.mSide), 0);
    const EffectEvent second = ReadEffectEvent(reader);
    EXPECT_NEAR(second.mScale, 2, 0.04f);
    EXPECT_NEAR(second.mAngle, 0.75f * kTurn, kTurn / 254);
    EXPECT_GT(Dot3(second.mSide, turned.mSide), 0.99f);
}

TEST_F(HostRecords, ObjectChanges)
{
    using enum ObjectChange::Flag;
    constexpr u32 kFewBits = 1 + 14 + 1, kManyBits = 1 + 20 + 4 + 3;
    const struct
    {
        ObjectChange mChange;
        u32 mBits;
    } cases[] = {
        {{.mObject = 100000, .mKind = 1}, kFewBits + 5},
        {{.mObject = 116383, .mFlags = HasPosition, .mPosition = {5, 6, 7}}, kFewBits + 5 + kPositionBits},
        {{.mObject = 116384, .mKind = 7, .mFlags = HasDirection, .mDirection = {0, 0, 1}}, kManyBits + 5 + 16},
        {{.mObject = 100001, .mFlags = HasWeight, .mWeight = 0.5f}, kFewBits + 5 + 8},
        {{.mObject = 100002, .mFlags = HasValue, .mValue = 77, .mPosition = {1, 2, 3}},
         kFewBits + 2 + 32 + 1 + kPositionBits},
        {{.mObject = 100003,
          .mFlags = HasSource,
          .mSource = 88,
          .mPart = 300,
          .mPosition = {1, 2, 3},
          .mDirection = {0, 1, 0}},
         kFewBits + 2 + 32 + 17 + kPositionBits + 16},
    };
    ObjectChange changes[std::size(cases)];
    u32 bits = 5;
    for (u32 i = 0; i < std::size(cases); ++i)
    {
        BitWriter writer(mBuffer);
        WriteObjectChanges(writer, {&cases[i].mChange, 1});
        EXPECT_EQ(writer.GetBitCount(), 5 + cases[i].mBits) << i;
        changes[i] = cases[i].mChange;
        bits += cases[i].mBits;
    }
    BitWriter all(mBuffer);
    WriteObjectChanges(all, {changes, std::size(changes)});
    EXPECT_EQ(all.GetBitCount(), bits);

    BitReader reader(mBuffer, sizeof(mBuffer));
    ObjectChange read[kMostObjectChanges];
    ASSERT_EQ(ReadObjectChanges(reader, read), std::size(cases));
    for (u32 i = 0; i < std::size(cases); ++i)
    {
        const ObjectChange &change = cases[i].mChange;
        EXPECT_EQ(read[i].mObject, change.mObject) << i;
        EXPECT_EQ(read[i].mKind, change.mKind) << i;
        EXPECT_EQ(read[i].mFlags, change.mFlags) << i;
        EXPECT_EQ(read[i].mValue, change.mValue) << i;
        EXPECT_EQ(read[i].mSource, change.mSource) << i;
        EXPECT_EQ(read[i].mPart, change.mPart) << i;
        EXPECT_NEAR(read[i].mWeight, change.mWeight, 0.01f) << i;
        EXPECT_LT(Length3(read[i].mPosition - change.mPosition), 0.03f) << i;
        EXPECT_LT(Length3(read[i].mDirection - change.mDirection), 0.1f) << i;
    }
}

/// The path of a shot. Each point is stored relative to the one before.
TEST_F(EntityTest, ShotTrailsAreTold)
{
    static std::vector<u8> sSent;
    GameSetup setup;
    setup.mHostHandler = [](const EntityMessage &message)
    {
        const u8 *bytes = static_cast<const u8 *>(message.mPayload);
        sSent.assign(bytes, bytes + message.mPayloadSize);
        return true;
    };
    ASSERT_TRUE(StartNetworkGame(setup) && SetPositionBitWidths(kPlayPositionWidths));
    const GameSettings before = gGameSettings;
    gGameSettings.mIsCampaign = false;
    const Vector3 points[] = {{100, -2, 300}, {130, -3, 310}, {120, -4, 350}};
    TellShotTrail({.mPointCount = 3,
                   .mSplit = 2,
                   .mDirection = {0, 0, 1},
                   .mEffects = {7, 8},
                   .mSpeed = 400,
                   .mPoints = {points[0], points[1], points[2]}},
                  5000);
    ClearShotTrails();
    gGameSettings = before;

    BitReader reader(sSent.data(), u32(sSent.size()));
    EXPECT_EQ(reader.ReadBits(5), 3u);
    EXPECT_EQ(reader.ReadBits(5), 2u);
    EXPECT_NEAR(ReadPackedVector3(reader).z, 1, 0.01f);
    Vector3 place;
    for (const Vector3 &point : points)
    {
        place += ReadPackedPosition(reader);
        EXPECT_LT(Length3(place - point), 0.1f);
    }
    EXPECT_EQ(reader.ReadOptionalInt32(), 7u);
    EXPECT_EQ(reader.ReadOptionalInt32(), 8u);
    EXPECT_NEAR(ReadPackedFloat(reader), 400, 1);
    EXPECT_LT(reader.GetBitsLeft(), 8u);
    SetPositionBitWidths({});
}
}
