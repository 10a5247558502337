/*
 * Checks that numbers packed into a bit stream come back as sent, take the agreed number of bits
 * and stop cleanly at the end of the buffer. The BitStream tests cover the raw writer and reader,
 * the PackedValues tests the encodings built on them. Those mostly go through CountBits, which
 * measures a write, or SendAndReceive, which reads it back from an unaligned position. Writer and
 * reader share no description of the fields, so both must use the same order and widths.
 */
#include "core/maths/random.h"
#include "core/streams/packed_values.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

namespace Kovra
{
namespace
{
/// Writes, and returns the number of bits used.
template <class Write>
u32 CountBits(Write &&write)
{
    u8 buffer[64];
    BitWriter writer(buffer);
    write(writer);
    // An overflowing write is dropped without being counted, so without this check the result
    // could be too small.
    EXPECT_FALSE(writer.HasOverflowed());
    return writer.GetBitCount();
}

// Passes one value through a fresh writer and reader and returns what was read. The reader has to
// skip the same three leading bits that the writer put in.
template <class Write, class Read>
auto SendAndReceive(Write &&write, Read &&read)
{
    u8 buffer[64];
    BitWriter writer(buffer);
    writer.PackBits(1, 3); // nothing begins at a byte
    write(writer);
    BitReader reader(writer.GetBitStreamBytes());
    reader.ReadBits(3);
    const auto result = read(reader);
    EXPECT_FALSE(reader.HasFailed());
    // The writer hands over whole bytes, so up to 7 padding bits may remain. More would mean that
    // the reader took fewer bits than were written.
    EXPECT_LT(reader.GetBitsLeft(), 8u);
    return result;
}
}

// 101 followed by 1 gives 1011 0000, or 0xB0. The 32 ones then start in the middle of a byte and
// end in the middle of the fifth, whose lower half takes the four zero bits of 0x1F0.
TEST(BitStream, FirstBitIsTheHighestOfTheFirstByte)
{
    u8 buffer[8];
    BitWriter writer(buffer);
    writer.PackBits(5, 3);
    writer.PackBits(1, 1);
    EXPECT_EQ(buffer[0], 0xB0);
    EXPECT_EQ(writer.GetBytesUsed(), 1u);
    writer.PackBits(~0u, 32);
    writer.PackBits(0x1F0, 4); // only the lowest bits count
    const u8 expected[] = {0xBF, 0xFF, 0xFF, 0xFF, 0xF0};
    EXPECT_EQ(memcmp(buffer, expected, 5), 0);
    writer.ResetBitWriter();
    // Leaves room for a byte whose value is known only later; StoreByteAt fills it without moving
    // the write position. The 0x80 after it shows that old ones in the buffer do not survive a
    // reset.
    writer.ReserveHeaderBytes(1);
    writer.WriteBool(true);
    writer.StoreByteAt(0, 9);
    EXPECT_EQ(buffer[0], 9);
    EXPECT_EQ(buffer[1], 0x80);
}

TEST(BitStream, FieldsOfAllWidthsComeBack)
{
    RandomState random{7};
    BitWriter writer;
    // 2000 fields of at most 32 bits need no more than 8000 bytes.
    ASSERT_TRUE(writer.AllocBitStreamBuffer(8192));
    std::vector<std::pair<u32, u32>> fields;
    for (u32 i = 0; i < 2000; ++i)
    {
        const u32 bits = 1 + StepRandom(random) % 32;
        // bits is at least 1, so the shift is at most 31; a shift by 32 would be undefined. Two
        // random steps are combined so that the upper half is filled too.
        const u32 value = (StepRandom(random) ^ StepRandom(random) << 16) & ~0u >> (32 - bits);
        writer.PackBits(value, bits);
        fields.emplace_back(value, bits);
    }
    ASSERT_FALSE(writer.HasOverflowed());
    BitReader reader(writer.GetBitStreamBytes());
    for (const auto &[value, bits] : fields)
    {
        // Peeking must not move the position, or the read after it would return a later field.
        ASSERT_EQ(reader.PeekBits(bits), value);
        ASSERT_EQ(reader.ReadBits(bits), value);
    }
}

TEST(BitStream, EndStopsWriterAndReader)
{
    std::vector<u8> buffer(3); // exactly this size, so that the sanitizer sees reads beyond it
    BitWriter writer({buffer.data(), 3});
    writer.PackBits(0xABC, 12);
    // 12 + 13 bits exceed the 24 available. The single bit after that would fit but is refused as
    // well: an overflow sticks, so a stream never continues behind a hole.
    writer.PackBits(~0u, 13);
    EXPECT_TRUE(writer.HasOverflowed());
    writer.PackBits(1, 1);
    EXPECT_EQ(writer.GetBitCount(), 12u);

    BitReader reader(buffer.data(), 1);
    EXPECT_EQ(reader.ReadBits(4), 0xAu);
    // Reading no bits is valid, even in the middle of a byte.
    EXPECT_EQ(reader.ReadBits(0), 0u);
    EXPECT_FALSE(reader.HasFailed());
    // Only 4 bits are left. The failure sticks too: the next bit is a 1, yet the following read
    // gives 0.
    EXPECT_EQ(reader.ReadBits(5), 0u);
    EXPECT_EQ(reader.ReadBits(1), 0u);
    EXPECT_TRUE(reader.HasFailed());
}

TEST(PackedValues, TakeAsManyBitsAsAgreed)
{
    // Neighbouring values sit on both sides of a step in width: 3 is the last to take 4 bits, 2047
    // the last to take 14 and 262143 the last to take 20.
    const std::pair<u32, u32> unsignedCases[] = {{3, 4}, {4, 14}, {2047, 14}, {2048, 20}, {262143, 20}, {262144, 26}};
    for (const auto &[value, bits] : unsignedCases)
    {
        EXPECT_EQ(CountBits([value = value](BitWriter &writer) { WriteVarUInt(writer, value); }), bits) << value;
        EXPECT_EQ(SendAndReceive([value = value](BitWriter &writer) { WriteVarUInt(writer, value); }, ReadVarUInt),
                  value);
    }
    // Width does not follow size here: 0x203 takes 14 bits but the smaller 64 takes 34, and -1
    // takes 2 but -2 takes 34.
    const std::pair<i32, u32> signedCases[] = {{-1, 2}, {63, 8}, {0x203, 14}, {64, 34}, {0x4000, 34}, {-2, 34}};
    for (const auto &[value, bits] : signedCases)
    {
        EXPECT_EQ(CountBits([value = value](BitWriter &writer) { WriteVarInt(writer, value); }), bits) << value;
        EXPECT_EQ(SendAndReceive([value = value](BitWriter &writer) { WriteVarInt(writer, value); }, ReadVarInt),
                  value);
    }
    EXPECT_EQ(CountBits([](BitWriter &writer) { WriteEntityIdBits(writer, kNoEntity); }), 1u);
    EXPECT_EQ(CountBits([](BitWriter &writer) { WriteEntityIdBits(writer, 1000); }), 15u);
    EXPECT_EQ(SendAndReceive([](BitWriter &writer) { WriteEntityIdBits(writer, kNoEntity); }, ReadEntityIdBits),
              kNoEntity);
    // Ids with and without the top bit 0x8000 must both survive their code.
    for (const u16 id : std::initializer_list<u16>{2, 216, 0x8000, 0x8000 + 294})
    {
        EXPECT_EQ(SendAndReceive([id](BitWriter &writer) { WriteMessageIdCode(writer, id); }, ReadMessageIdCode), id);
    }
    for (const u16 id : std::initializer_list<u16>{2, 97, 0x8001, 0x8024})
    {
        EXPECT_EQ(SendAndReceive([id](BitWriter &writer) { WriteClassIdCode(writer, id); }, ReadClassIdCode), id);
    }
}

TEST(PackedValues, SeveralMachinesGetTheSame)
{
    u8 buffers[2][16];
    BitWriter first(buffers[0]), second(buffers[1]);
    // Puts the two streams at different bit offsets, so the shared writes cannot rely on one
    // common alignment.
    second.PackBits(1, 1); // it has been told something else before
    BitWriter *const writers[] = {&first, &second};
    WriteBitsToSet(writers, 5, 3);
    WriteVarUIntToSet(writers, 300);
    WriteVarIntToSet(writers, -70'000);
    for (BitWriter *writer : writers)
    {
        BitReader reader(writer->GetBitStreamBytes());
        // The comparison converts to a bit count: 1 for the second stream, 0 for the first.
        reader.ReadBits(writer == &second);
        EXPECT_EQ(reader.ReadBits(3), 5u);
        EXPECT_EQ(ReadVarUInt(reader), 300u);
        EXPECT_EQ(ReadVarInt(reader), -70'000);
    }
}

TEST(PackedValues, NumbersComeBackToTheirPrecision)
{
    struct Case
    {
        f32 mSent, mReceived;
    };
    // Digits beyond the precision are cut, not rounded: 15.999 becomes 4095/256 and -300.7 becomes
    // -4811/16, so larger numbers keep fewer places. A whole part above 65535 is limited while its
    // fraction stays, as 70000.5 shows, and NaN turns into 0.
    const Case cases[] = {{-0.5f, -0.5f},
                          {1, 1},
                          {15.999f, 15.99609375f},
                          {-300.7f, -300.6875f},
                          {70000.5f, 65535.5f},
                          {1e30f, 65535},
                          {std::nanf(""), 0}};
    for (const Case &test : cases)
    {
        EXPECT_EQ(SendAndReceive([&](BitWriter &writer) { WritePackedFloat(writer, test.mSent); }, ReadPackedFloat),
                  test.mReceived)
            << test.mSent;
    }
    const auto sendRanged = [](f32 value, u32 bits)
    {
        return SendAndReceive([=](BitWriter &writer) { WriteRangedFloat(writer, value, -2, 6, bits); },
                              [=](BitReader &reader) { return ReadRangedFloat(reader, -2, 6, bits); });
    };
    // 10 bits divide the range of 8 into 1023 steps of about 0.0078, so rounding is off by at most
    // 0.0039. Values outside the range are limited to its ends.
    EXPECT_NEAR(sendRanged(1.3f, 10), 1.3f, 0.004f);
    EXPECT_EQ(sendRanged(99, 10), 6);
    EXPECT_EQ(sendRanged(0.1f, 32), 0.1f);
    EXPECT_EQ(DequantiseWithEnds(0, 1, 3, 7), 1);
    EXPECT_EQ(DequantiseWithEnds(127, 1, 3, 7), 3);
    // Codes 0 and 127 are the exact ends. Code 1 is the middle of the first of 126 steps, here
    // 0.5, rather than one 127th of the range.
    EXPECT_FLOAT_EQ(DequantiseWithEnds(1, 0, 126, 7), 0.5f);
    // Five bits hold 32 codes, so a number between them is not kept: 129 comes back as the larger
    // 256. Code 31 is packed directly to check the top of the range.
    EXPECT_EQ(SendAndReceive([](BitWriter &writer) { WriteQuantisedValue5(writer, 129); }, ReadQuantisedValue5), 256u);
    EXPECT_EQ(SendAndReceive([](BitWriter &writer) { writer.PackBits(31, 5); }, ReadQuantisedValue5), 196609u);
}

TEST(PackedValues, PlacesAndDirectionsComeBackNearby)
{
    const PositionBitWidths before = GetPositionBitWidths();
    // A refused set of widths must leave the current ones in place.
    EXPECT_FALSE(SetPositionBitWidths({26, 5, 9, 6}));
    EXPECT_EQ(GetPositionBitWidths().mX, before.mX);
    // The widths are global. If this fails, the test ends before they have changed; otherwise the
    // last line puts them back.
    ASSERT_TRUE(SetPositionBitWidths(kPlayPositionWidths));
    RandomState random{3};
    for (u32 i = 0; i < 200; ++i)
    {
        const Vector3 position = {RandomFloatInRange(random, -16000, 16000),
                                  RandomFloatInRange(random, -4000, 4000),
                                  RandomFloatInRange(random, -8000, 8000)};
        const Vector3 place =
            SendAndReceive([&](BitWriter &writer) { WritePackedPosition(writer, position); }, ReadPackedPosition);
        EXPECT_LT(Length3(place - position), 0.03f);

        const Vector3 direction = RandomUnitVector(random);
        const Vector3 seen =
            SendAndReceive([&](BitWriter &writer) { WriteDirectionBits(writer, direction); }, ReadDirectionBits);
        EXPECT_LT(Length3(seen - direction), 0.13f); // where y is small it is coarse
        EXPECT_LT(Length3(UnpackDirection16(PackDirection16(direction)) - direction), 0.12f);

        const f32 yaw = RandomFloatInRange(random, -3, 3);
        const Quaternion turn = QuaternionFromAxisAngle(kWorldDown, yaw);
        // The dot product is the cosine of half the angle between the turns, so 0.9999 allows
        // about 0.028 radians. It is not made absolute, so the decoded quaternion needs the same
        // sign too.
        EXPECT_GT(DotQuaternion(DecodeYaw16(EncodeYaw16(turn)), turn), 0.9999f) << yaw;
    }
    // Beyond the range a coordinate stops at the limit instead of wrapping round.
    EXPECT_EQ(SendAndReceive(
                  [](BitWriter &writer) {
                      WritePackedPosition(writer, {20000, 0, 0});
                  },
                  ReadPackedPosition)
                  .x,
              16383);
    // A zero vector has no direction but must come back exactly as zero.
    EXPECT_TRUE(
        (SendAndReceive([](BitWriter &writer) { WriteDirectionBits(writer, {}); }, ReadDirectionBits) == Vector3()));
    SetPositionBitWidths(before);
}
}
