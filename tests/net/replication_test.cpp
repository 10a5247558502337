#include "net/replication/replication.h"

#include "core/maths/quaternion.h"
#include "core/maths/random.h"
#include "core/streams/packed_values.h"
#include "core/time/frame_timer.h"
#include "entity/messages/entity_message.h"
#include "game/match/tags.h"
#include "game/objects/pickup_records.h"
#include "net/replication/descriptor.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstddef>
#include <cstring>
#include <map>
#include <vector>

namespace Kovra
{
namespace
{
constexpr EntityId kPlayer = 1001;

struct Delivered
{
    f32 mTime;
    std::vector<u8> mState;
};
std::map<std::pair<u32, EntityId>, std::vector<Delivered>> sDelivered; // by class and entity

void Deliver(EntityMessage &message)
{
    const auto *data = static_cast<const u8 *>(message.mPayload);
    sDelivered[{u32(message.mId) << 16 | message.mSenderClass, message.mSecondId}].push_back(
        {message.mTimeStamp, {data, data + message.mPayloadSize}});
}

struct ReplicationTest : testing::Test, ReplicationGame
{
    ReplicationTest()
    {
        OpenMessagePool();
        SetPositionBitWidths(kPlayPositionWidths);
        sDelivered.clear();
        gFrameTimer.mMilliseconds = 10000;
    }
    ~ReplicationTest() override { CloseMessagePool(); }

    void ListPlayers(DynamicArray<ReplicationPlayer> &players) const override
    {
        for (u32 i = mGone; i < mPlayerCount; ++i)
        {
            players.GrowAndAppend({kPlayer + i, true, Vector3()});
        }
    }
    bool FindPosition(EntityId, Vector3 &position) const override
    {
        position = {mDistance, 0, 0};
        return true;
    }
    void SendToPlayer(EntityId player, const EntityMessage &message) override
    {
        if (player != kPlayer + mPlayerCount - 1) // the last one to come listens
        {
            return;
        }
        mBytes += message.mPayloadSize;
        const auto *data = static_cast<const u8 *>(message.mPayload);
        mLast.assign(data, data + message.mPayloadSize);
        if (RandomUnitFloat(mRandom) >= mLost)
        {
            mReceiver.DecodeReplicationBatch(message, Deliver);
        }
    }

    void Post(const ReplicationDescriptor &descriptor, EntityId entity, const std::vector<u8> &state)
    {
        EntityMessage message;
        message.mId = descriptor.mMessage;
        message.mSenderClass = descriptor.mClass;
        message.mSecondId = entity;
        message.mTimeStamp = f32(gFrameTimer.mMilliseconds) * 0.001f;
        message.mPayload = const_cast<u8 *>(state.data());
        message.mPayloadSize = u32(state.size());
        ASSERT_TRUE(mSender.ReplicateMessage(message));
    }
    void Tick()
    {
        mSender.SendChanges();
        gFrameTimer.mMilliseconds += 90;
    }

    RandomState mRandom{7, 1};
    u32 mPlayerCount = 1;
    u32 mGone = 0; // of them, the first ones
    f32 mDistance = 0;
    f32 mLost = 0;
    u32 mBytes = 0;
    std::vector<u8> mLast;
    ReplicationSender mSender{*this};
    ReplicationReceiver mReceiver;
};

constexpr std::pair<u16, u16> kKinds[] = {{153, 0x8001},
                                          {153, 0x8002},
                                          {153, 0x800A},
                                          {153, 0x800B},
                                          {153, 7},
                                          {153, 92},
                                          {153, 21},
                                          {153, 83},
                                          {197, 83},
                                          {198, 83},
                                          {153, 0x8016},
                                          {153, 0x8017},
                                          {153, 0x801D},
                                          {153, 0x801E}};

/// A value that a field may have, near the one that it has.
void ChangeField(const ReplicationField &field, u8 *state, RandomState &random)
{
    u8 *data = state + field.mOffset;
    const auto number = [&] { return RandomFloatInRange(random, -50, 50); };
    switch (field.mType)
    {
    case FieldType::Position:
    case FieldType::OptionalPosition:
        *reinterpret_cast<Vector3 *>(data) = {number(), number(), number()};
        return;
    case FieldType::Rotation:
    case FieldType::OptionalRotation:
    {
        const f32 angle = RandomFloatInRange(random, 0, 3);
        *reinterpret_cast<Quaternion *>(data) = Quaternion(0, std::sin(angle / 2), 0, std::cos(angle / 2));
        return;
    }
    case FieldType::Float:
        *reinterpret_cast<f32 *>(data) = number();
        return;
    case FieldType::RangedFloat:
        *reinterpret_cast<f32 *>(data) = RandomFloatInRange(random, field.mMinimum, field.mMaximum);
        return;
    case FieldType::LowBits:
        *data = u8(StepRandom(random) >> 16) & u8((1u << (field.mBits < 8 ? field.mBits : 8)) - 1);
        return;
    case FieldType::BitRange:
        *reinterpret_cast<u32 *>(data) =
            (StepRandom(random) >> 1) & (field.mBits >= 32 ? ~0u : (1u << field.mBits) - 1);
        return;
    case FieldType::Id:
        *reinterpret_cast<u32 *>(data) = StepRandom(random) >> 9;
        return;
    case FieldType::SmallSigned:
        *reinterpret_cast<i32 *>(data) = i32(StepRandom(random)) >> 17;
        return;
    default:
        for (u32 i = 0; i < field.mStorageBits / 8u; ++i)
        {
            data[i] = u8(StepRandom(random) >> 12);
        }
    }
}

/// Expects equal values within the precision of the network format.
void ExpectSameField(const ReplicationField &field, const u8 *a, const u8 *b)
{
    a += field.mOffset;
    b += field.mOffset;
    f32 tolerance = 0;
    u32 numbers = 0;
    switch (field.mType)
    {
    case FieldType::Position:
    case FieldType::OptionalPosition:
        tolerance = 0.03f;
        numbers = 3;
        break;
    case FieldType::Rotation:
    case FieldType::OptionalRotation:
        tolerance = 0.15f;
        numbers = 4;
        break;
    case FieldType::RangedFloat:
        tolerance = (field.mMaximum - field.mMinimum) / f32((1u << field.mBits) - 1) + field.mTolerance + 0.01f;
        numbers = 1;
        break;
    default:
        ASSERT_EQ(memcmp(a, b, field.mStorageBits / 8u), 0) << "field at " << field.mOffset;
        return;
    }
    for (u32 i = 0; i < numbers; ++i)
    {
        f32 x, y;
        memcpy(&x, a + i * 4, 4);
        memcpy(&y, b + i * 4, 4);
        ASSERT_NEAR(x, y, tolerance) << "field at " << field.mOffset;
    }
}
}

/// 60 seconds of changes over a line that loses every tenth batch, then one full refresh.
TEST_F(ReplicationTest, TheOtherEndHasTheSameWorld)
{
    mLost = 0.1f;
    struct Thing
    {
        const ReplicationDescriptor *mDescriptor;
        EntityId mId;
        std::vector<u8> mState;
    };
    std::vector<Thing> things;
    for (u32 i = 0; i < 70; ++i)
    {
        const auto [message, classId] = kKinds[i % std::size(kKinds)];
        const ReplicationDescriptor *descriptor = FindReplicationDescriptor(MessageId(message), classId);
        ASSERT_TRUE(descriptor);
        things.push_back({descriptor, i < 20 ? 1000 + i : 5000 + i * 977, std::vector<u8>(descriptor->mStateSize)});
        for (const ReplicationField &field : descriptor->GetFields())
        {
            ChangeField(field, things.back().mState.data(), mRandom);
        }
    }
    for (u32 tick = 0; tick < 800; ++tick)
    {
        mLost = tick < 660 ? 0.1f : 0;
        for (Thing &thing : things)
        {
            const Span<const ReplicationField> fields = thing.mDescriptor->GetFields();
            if (tick < 660 && StepRandom(mRandom) >> 29 == 0)
            {
                ChangeField(fields[(StepRandom(mRandom) >> 8) % fields.mCount], thing.mState.data(), mRandom);
            }
            Post(*thing.mDescriptor, thing.mId, thing.mState);
        }
        Tick();
    }
    for (const Thing &thing : things)
    {
        const auto &delivered =
            sDelivered[{u32(thing.mDescriptor->mMessage) << 16 | thing.mDescriptor->mClass, thing.mId}];
        ASSERT_FALSE(delivered.empty());
        for (const ReplicationField &field : thing.mDescriptor->GetFields())
        {
            ExpectSameField(field, thing.mState.data(), delivered.back().mState.data());
        }
    }
    EXPECT_EQ(GetMessagesInUse(), 0u);
}

TEST_F(ReplicationTest, GuestsHearHowManyTagsLieTogether)
{
    const PickupStatePayload tags{.mTags = kMostTags + 1};
    std::vector<u8> state(sizeof tags);
    memcpy(state.data(), &tags, sizeof tags);
    Post(*FindReplicationDescriptor(MessageId::ClassState, PickupObject::kClass), 4000, state);
    Tick();
    const std::vector<u8> &heard = sDelivered[{153u << 16 | 92, 4000}].back().mState;
    EXPECT_EQ(heard[offsetof(PickupStatePayload, mTags)], tags.mTags);
}

TEST_F(ReplicationTest, ChangesAreRepeatedThriceAndThenNothingTravels)
{
    mPlayerCount = 2;
    const ReplicationDescriptor &pickup = *FindReplicationDescriptor(MessageId::ClassState, 92);
    std::vector<u8> state(pickup.mStateSize);
    const Quaternion none;
    memcpy(state.data() + 4, &none, sizeof none);
    std::vector<u32> sizes;
    for (u32 tick = 0; tick < 12; ++tick)
    {
        mGone = tick >= 3; // the other one needs nothing anew
        state[44] = tick >= 5;
        Post(pickup, 4000, state);
        mBytes = 0;
        Tick();
        sizes.push_back(mBytes);
    }
    EXPECT_GT(sizes[0], 30u); // all of it
    EXPECT_GT(sizes[1], 30u); // once more, should the first have got lost
    for (u32 tick = 2; tick < 12; ++tick)
    {
        EXPECT_EQ(sizes[tick] != 0, tick >= 5 && tick < 9) << tick;
    }
    // After the pause the old state comes once more, so that nothing seems to have moved slowly.
    const auto &delivered = sDelivered[{153u << 16 | 92, 4000}];
    ASSERT_EQ(delivered.size(), 7u);
    EXPECT_EQ(delivered[2].mState[44], 0);
    EXPECT_NEAR(delivered[2].mTime, delivered[3].mTime - 0.1f, 0.001f);
    EXPECT_EQ(delivered[3].mState[44], 1);
}

/// A player who has just joined can't use changes before he has received the whole state once.
TEST_F(ReplicationTest, WhatMovesDoesSoAtOnceForEverybody)
{
    const ReplicationDescriptor &object = *FindReplicationDescriptor(MessageId::ClassState, 7);
    std::vector<u8> state(object.mStateSize);
    const auto countStates = [] { return sDelivered[{153u << 16 | 7, 3000}].size(); };
    const auto run = [&](u32 ticks)
    {
        for (u32 tick = 0; tick < ticks; ++tick)
        {
            ++state[44];
            Post(object, 3000, state);
            Tick();
        }
    };
    mLost = 1; // the first batch
    run(1);
    mLost = 0;
    run(3);
    EXPECT_GE(countStates(), 3u);

    mReceiver.Clear();
    sDelivered.clear();
    mPlayerCount = 2; // somebody comes later
    run(3);
    EXPECT_GE(countStates(), 3u);
}

TEST_F(ReplicationTest, WhatIsFarAwayComesLessOften)
{
    const ReplicationDescriptor &object = *FindReplicationDescriptor(MessageId::ClassState, 7);
    std::vector<u8> state(object.mStateSize);
    const struct
    {
        f32 mDistance;
        u32 mEvery;
    } kCases[] = {{10, 1}, {100, 2}, {300, 3}, {450, 4}, {600, 5}};
    EntityId id = 3000;
    for (const auto &test : kCases)
    {
        mDistance = test.mDistance;
        u32 count = 0;
        for (u32 tick = 0; tick < 42; ++tick)
        {
            ++state[44];
            Post(object, id, state);
            mBytes = 0;
            Tick();
            count += tick >= 2 && mBytes != 0;
        }
        EXPECT_NEAR(count, 40 / test.mEvery, 1);
        ++id;
    }
}

/// Frequent changes mustn't delay rare ones, which are posted only a few times.
TEST_F(ReplicationTest, WhatChangesOnceFarAwayIsHeardOfSoon)
{
    const ReplicationDescriptor &pickup = *FindReplicationDescriptor(MessageId::ClassState, 92);
    mDistance = 600;
    for (u32 i = 0; i < 10; ++i)
    {
        const EntityId id = 4000 + i;
        const bool postsAlways = i < 5;
        const u32 change = 20 + i % 5;
        std::vector<u8> state(pickup.mStateSize);
        const Quaternion none;
        memcpy(state.data() + 4, &none, sizeof none);
        u32 sendings = 0;
        for (u32 tick = 0; tick < change + 30; ++tick)
        {
            state[44] = tick >= change;
            if (postsAlways || tick < 4 + i % 5 || (tick >= change && tick < change + 3))
            {
                Post(pickup, id, state);
            }
            mBytes = 0;
            Tick();
            sendings += tick >= change && mBytes != 0;
            if (tick == change + 4)
            {
                EXPECT_EQ((sDelivered[{153u << 16 | 92, id}].back().mState[44]), 1) << i;
            }
        }
        EXPECT_EQ(sendings, postsAlways ? 4u : 1u) << i;
    }
}

/// The old state comes again after a pause. Players far away must not take it for news if they have missed the change.
TEST_F(ReplicationTest, WhatIsOverStaysOverFarAway)
{
    const ReplicationDescriptor &pickup = *FindReplicationDescriptor(MessageId::ClassState, 92);
    mDistance = 100;
    for (const u32 change : {20u, 21u})
    {
        const EntityId id = 4000 + change;
        std::vector<u8> state(pickup.mStateSize);
        const Quaternion none;
        memcpy(state.data() + 4, &none, sizeof none);
        for (u32 tick = 0; tick < change + 20; ++tick)
        {
            state[44] = tick >= change;
            mLost = tick >= change && tick < change + 4 ? 1 : 0;
            Post(pickup, id, state);
            sDelivered.clear();
            Tick();
            for (const Delivered &told : sDelivered[{153u << 16 | 92, id}])
            {
                EXPECT_EQ(told.mState[44], state[44]) << tick - change;
            }
        }
    }
}

/// Each message contains other pieces, in turns.
TEST_F(ReplicationTest, PiecesThatLieFarAwayAreAllHeardOf)
{
    constexpr u32 kWhichPiece = 36;
    const ReplicationDescriptor &pieces = *FindReplicationDescriptor(MessageId::OneMemberMoved, 83);
    std::vector<u8> state(pieces.mStateSize);
    mDistance = 600;
    for (u32 tick = 0; tick < 20; ++tick)
    {
        state[kWhichPiece] = u8(1 + tick % 2);
        Post(pieces, 3000, state);
        Tick();
    }
    std::map<u8, u32> heard;
    for (const Delivered &told : sDelivered[{197u << 16 | 83, 3000}])
    {
        ++heard[told.mState[kWhichPiece]];
    }
    EXPECT_GE(heard[1], 9u);
    EXPECT_GE(heard[2], 9u);
}

TEST_F(ReplicationTest, DamagedBatchesDoNoHarm)
{
    std::vector<std::vector<u8>> batches;
    for (u32 tick = 0; tick < 30; ++tick)
    {
        for (const auto &[message, classId] : kKinds)
        {
            const ReplicationDescriptor &descriptor = *FindReplicationDescriptor(MessageId(message), classId);
            std::vector<u8> state(descriptor.mStateSize);
            ChangeField(descriptor.GetFields()[tick % descriptor.GetFields().mCount], state.data(), mRandom);
            Post(descriptor, 2000 + classId, state);
        }
        Tick();
        batches.push_back(mLast);
    }
    for (u32 round = 0; round < 20000; ++round)
    {
        std::vector<u8> data = batches[round % batches.size()];
        data.resize(1 + (StepRandom(mRandom) >> 8) % data.size());
        for (u32 i = 0; i < 3; ++i)
        {
            data[(StepRandom(mRandom) >> 8) % data.size()] = u8(StepRandom(mRandom) >> 16);
        }
        EntityMessage message;
        message.mId = MessageId::ReplicatedState;
        message.mPayload = data.data();
        message.mPayloadSize = u32(data.size());
        mReceiver.DecodeReplicationBatch(message, Deliver);
    }
    EXPECT_EQ(GetMessagesInUse(), 0u);
}

TEST_F(ReplicationTest, WhatIsForgottenBeginsAnew)
{
    const ReplicationDescriptor &pickup = *FindReplicationDescriptor(MessageId::ClassState, 92);
    std::vector<u8> state(pickup.mStateSize);
    Post(pickup, 4000, state);
    Tick();
    Post(pickup, 4000, state);
    mSender.ForgetEntityReplicationState(4000);
    mReceiver.ForgetEntityReplicationState(4000);
    mBytes = 0;
    Tick();
    EXPECT_EQ(mBytes, 0u);
    Post(pickup, 4000, state);
    Tick();
    EXPECT_GT(mBytes, 30u);
}

TEST(ReplicatedFields, EveryTypeArrivesAsItWas)
{
    SetPositionBitWidths(kPlayPositionWidths);
    const auto check = [](const ReplicationDescriptor &descriptor, const auto &value, const auto &expected)
    {
        u8 buffer[100];
        BitWriter writer(buffer);
        const ReplicationField &field = descriptor.GetFields()[0];
        u8 state[64] = {}, received[64] = {};
        memcpy(state, &value, sizeof value);
        WriteReplicatedField(writer, field, state);
        BitReader reader(writer.GetBitStreamBytes());
        ReadReplicatedField(reader, field, received);
        EXPECT_EQ(memcmp(received, &expected, sizeof expected), 0);
        EXPECT_EQ(reader.GetBitsLeft() / 8, 0u);
    };
    const auto make = [] { return ReplicationDescriptor(MessageId::ClassState, 1, 64); };
    check(make().AddDescriptorFields(FieldType::Unsigned16, 0), u16(60000), u16(60000));
    check(make().AddDescriptorFields(FieldType::Vector, 0), Vector3(1, 2, 3), Vector3(1, 2, 3));
    check(make().AddDescriptorFields(FieldType::Float, 0), std::nanf(""), 0.0f);
    check(make().AddDescriptorFields(FieldType::SmallSigned, 0), -1, -1);
    check(make().AddRangedFloatFields(0, 8, 0, 255, SendMode::WhenChanged, 0), 300.0f, 255.0f);
    check(make().AddRangedFloatFields(0, 8, 0, 255, SendMode::WhenChanged, 0), 0.5f, 1.0f);
    check(make().AddRangedFloatFields(0, 8, 0, 255, SendMode::WhenChanged, 0), 0.0f, 0.0f);
    check(make().AddBitfieldField(0, 4, 8), 0xFFFFu, 0x0F00u);
    const char16_t kShort[8] = u"lamp";
    check(make().AddText(0, 16), kShort, kShort);
    const char16_t kWide[8] = u"l\u00E4\u4E00";
    check(make().AddText(0, 16), kWide, kWide);
}
}
