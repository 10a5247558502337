#include "core/memory/aligned.h"
#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
#include "entity/messages/message_kinds.h"
#include "game/objects/blasts.h"

#include <gtest/gtest.h>

#include <cstring>
#include <vector>

namespace Kovra
{
using Bytes = std::vector<u8>;

/// Returns the payload's bytes and frees the payload.
static Bytes TakeBytes(LinkPayload &payload)
{
    const u8 *data = static_cast<const u8 *>(payload.mData);
    Bytes bytes(data, data + payload.mSize);
    FreeHeap(payload.mData);
    payload = {};
    return bytes;
}

static std::vector<u32> ToWords(const Bytes &bytes)
{
    std::vector<u32> words((bytes.size() + 3) / 4);
    std::copy(bytes.begin(), bytes.end(), reinterpret_cast<u8 *>(words.data()));
    return words;
}

static Bytes Write(MessageId id, Bytes &payload)
{
    MemoryStream stream;
    WriteMessagePayload(stream, {id, static_cast<u16>(payload.size()), payload.data()});
    return {stream.GetData().begin(), stream.GetData().end()};
}

static Bytes Read(MessageId id, const Bytes &stored, u32 length)
{
    MemoryStream stream(stored.data(), static_cast<u32>(stored.size()));
    LinkPayload payload =
        ReadMessagePayload(stream, {id, static_cast<u16>(length), static_cast<u32>(stored.size()), 12});
    EXPECT_FALSE(stream.HasFailed());
    EXPECT_EQ(stream.GetBytesLeft(), 0u);
    return TakeBytes(payload);
}

TEST(MessageKinds, EveryLinkableMessageHasOne)
{
    u32 named = 0;
    for (const MessageKind &kind : GetMessageKinds())
    {
        named += kind.mName != nullptr;
        EXPECT_EQ(FindMessagePayloadKind(kind.mId), &kind);
    }
    EXPECT_GE(GetMessageKinds().mCount, 182u);
    EXPECT_GE(named, 63u);
    for (const u16 id : {0, 1, 156, 32775, 65535})
    {
        EXPECT_EQ(FindMessagePayloadKind(MessageId(id)), nullptr);
    }
    LinkPayload payload;
    EXPECT_FALSE(MakeDefaultPayload(MessageId(156), payload));
    ASSERT_TRUE(MakeDefaultPayload(MessageId(121), payload));
    EXPECT_EQ(ToWords(TakeBytes(payload)), (std::vector<u32>{0, 0, 0, 999, 0}));
}

TEST(MessageKinds, PayloadsComeBackAsWritten)
{
    for (const MessageKind &kind : GetMessageKinds())
    {
        LinkPayload payload;
        ASSERT_TRUE(MakeDefaultPayload(kind.mId, payload));
        const Bytes fresh = TakeBytes(payload);
        EXPECT_EQ(fresh.size(), kind.GetPayloadSize());
        if (kind.mId == MessageId(33))
        {
            continue; // comes back as another one
        }
        Bytes ones = fresh;
        for (u32 i = 0; i < ones.size() && !kind.TakesPayloadSize(0xFFFF); ++i)
        {
            ones[i] = i % 4 == 0;
        }
        for (Bytes bytes : {fresh, ones})
        {
            const Bytes stored = Write(kind.mId, bytes);
            Bytes read = Read(kind.mId, stored, kind.GetPayloadSize());
            EXPECT_EQ(Write(kind.mId, read), stored) << static_cast<u32>(kind.mId);
            EXPECT_EQ(stored.empty(), fresh.empty());
            if (bytes == fresh)
            {
                EXPECT_EQ(read, fresh) << static_cast<u32>(kind.mId);
            }
        }
    }
}

namespace
{
struct StoredCase
{
    const char *mWhat;
    u16 mId;
    u16 mLength;
    u32 mLinkVersion;
    std::vector<u32> mStored;
    u16 mReadId;
    std::vector<u32> mPayload;
};
}

static const u32 kHalf = __builtin_bit_cast(u32, 0.5f);
static const u32 kOne = __builtin_bit_cast(u32, 1.0f);

static const StoredCase kStoredCases[] = {
    {"one word", 49, 4, 11, {0, 5}, 49, {5}},
    {"an unknown version leaves the default", 54, 4, 11, {1, 5}, 54, {999}},
    {"the first word isn't in all versions", 45, 8, 11, {1, 5}, 45, {0, 5}},
    {"an older version had only the second word", 135, 8, 11, {0, 5}, 135, {0, 5}},
    {"a replaced message", 33, 4, 11, {0, 5}, 39, {5, kOne, 0}},
    {"flags that were in one word",
     8,
     32,
     11,
     {0, 1, 2, 1u << 31 | 1 << 10 | 1, 3, 5, 7},
     8,
     {1, 2, 0x50009, 3, 0, 5, 1, 7}},
    {"flags of their own", 8, 32, 11, {1, 1, 2, 3, kHalf, 6, 5, 7, kOne}, 8, {1, 2, 3, kHalf, 0, 5, 1, kOne}},
    {"filling behind bools", 48, 8, 11, {1, 5, 0x00000001}, 48, {5, 0x0001}},
    {"new link, first version", 82, 8, 8, {0, 5}, 82, {5, 999}},
    {"old link", 82, 8, 7, {0, 5, 6}, 82, {5, 6}},
    {"old link, a bool that wasn't stored", 105, 8, 7, {0, 5}, 105, {5, 1}},
    {"old link, a bool stored as a word", 105, 8, 7, {1, 5, 7}, 105, {5, 1}},
    {"new link", 105, 8, 8, {1, 5, 1}, 105, {5, 1}},
    {"new link, no mark", 123, 12, 8, {0, 5, 6, 7}, 123, {5, 6, 7}},
    {"new link, no first word", 123, 12, 8, {2, 6, 7}, 123, {0, 6, 7}},
    {"old link, the mark", 123, 12, 7, {0, 5, 1, 6, 7}, 123, {5, 6, 7}},
    {"old link, another mark", 123, 12, 7, {0, 5, 0, 6, 7}, 123, {5, 0, 0}},
    {"old link, the mark", 128, 8, 7, {0, 5, 0, 6}, 128, {5, 6}},
    {"old link, another mark", 128, 8, 7, {0, 5, 1, 6}, 128, {5, 0}},
    {"new link, no mark", 128, 8, 8, {0, 5, 6}, 128, {5, 6}},
    {"a length with the version in it", 150, 12, 11, {0, 5, 6}, 150, {5, 6}},
    {"only a version", 150, 4, 11, {0}, 150, {}},
    {"any length", 150, 8, 11, {1, 5, 6}, 150, {5, 6}},
    {"a weight, its switch last", 102, 16, 11, {1, 1, 5, kHalf, 1}, 102, {1, 5, 1, kHalf}},
    {"numbers moved once", 32798, 4, 11, {1, 51}, 32798, {53}},
    {"numbers moved once, behind the second place", 32798, 4, 11, {1, 52}, 32798, {53}},
    {"numbers moved twice", 32798, 4, 11, {0, 9}, 32798, {12}},
    {"numbers before the moved ones", 32798, 4, 11, {0, 8}, 32798, {8}},
    {"no kind", 156, 8, 11, {0, 5}, 0, {}},
    {"no kind and no payload", 156, 0, 11, {}, 156, {}},
    {"no stored payload", 54, 0, 11, {}, 54, {999}},
};

TEST(MessageKinds, ReadsStoredPayloadsOfAllAges)
{
    for (const StoredCase &test : kStoredCases)
    {
        SCOPED_TRACE(std::to_string(test.mId) + ": " + test.mWhat);
        const u32 size = static_cast<u32>(test.mStored.size() * 4);
        MemoryStream stream(test.mStored.data(), size);
        LinkPayload payload = ReadMessagePayload(stream, {MessageId(test.mId), test.mLength, size, test.mLinkVersion});
        EXPECT_FALSE(stream.HasFailed());
        EXPECT_EQ(stream.GetBytesLeft(), 0u);
        EXPECT_EQ(static_cast<u16>(payload.mId), test.mReadId);
        EXPECT_EQ(ToWords(TakeBytes(payload)), test.mPayload);
    }
}

TEST(MessageKinds, KeepsAsManyEntriesOfAWaveAsItHasRoomFor)
{
    std::vector<u32> stored = {2, 18, 7};
    for (u32 i = 0; i < 18 * 3; ++i)
    {
        stored.push_back(100 + i);
    }
    Bytes bytes(stored.size() * 4);
    std::memcpy(bytes.data(), stored.data(), bytes.size());
    const std::vector<u32> payload = ToWords(Read(MessageId(32812), bytes, 196));
    ASSERT_EQ(payload.size(), 49u);
    EXPECT_EQ(payload[0], 15u);
    EXPECT_EQ(payload[1], 7u);
    EXPECT_EQ(payload[4], 100u);
    EXPECT_EQ(payload[48], 144u);
}

TEST(MessageKinds, RefusesPayloadsThatReachBeyondTheirRecord)
{
    const struct
    {
        u16 mId;
        u32 mStoredSize;
        std::vector<u32> mStored;
    } cases[] = {
        {49, 4, {0, 5, 6}},              // the next record's word
        {49, 8, {0}},                    // the end of the data
        {102, 8, {1, 0x20000000}},       // a count without entries
        {150, 8, {1, 5}},                // a length without bytes
        {32812, 12, {2, 0x20000000, 7}}, //
    };
    for (const auto &test : cases)
    {
        MemoryStream stream(test.mStored.data(), static_cast<u32>(test.mStored.size() * 4));
        LinkPayload payload = ReadMessagePayload(stream, {MessageId(test.mId), 100, test.mStoredSize, 11});
        EXPECT_TRUE(stream.HasFailed()) << test.mId;
        TakeBytes(payload);
    }
}

template <class T>
static void ExpectDefault(MessageId id)
{
    LinkPayload payload;
    ASSERT_TRUE(MakeDefaultPayload(id, payload));
    const T expected;
    const u8 *bytes = reinterpret_cast<const u8 *>(&expected);
    EXPECT_EQ(TakeBytes(payload), Bytes(bytes, bytes + sizeof(T))) << static_cast<u32>(id);
}

TEST(MessageKinds, DefaultsAreThoseOfTheStructures)
{
    ExpectDefault<KeyTimePayload>(MessageId::MoveTimelineKey);
    ExpectDefault<KeyTimePayload>(MessageId::MoveTimelineKeyBy);
    ExpectDefault<CountPayload>(MessageId::SetCount);
    ExpectDefault<CountPayload>(MessageId::AddToCount);
    ExpectDefault<ConsoleValuePayload>(MessageId::SetConsoleVariable);
    ExpectDefault<ProxyTargetPayload>(MessageId::TemplateAddTarget);
    ExpectDefault<ProxyTargetPayload>(MessageId::TemplateRemoveTarget);
    ExpectDefault<ProxyTargetPayload>(MessageId::TemplateSetTarget);
    ExpectDefault<SpawnRequestPayload>(MessageId::RequestSpawn);
    ExpectDefault<LiftNodePayload>(MessageId::SendLiftToNode);
    ExpectDefault<ObjectAnimationPayload>(MessageId::PlayObjectAnimation);
    ExpectDefault<AnimationClockPayload>(MessageId::SetAnimationClock);
    ExpectDefault<FlagPayload>(MessageId::SetDamageable);
    ExpectDefault<FlagPayload>(MessageId::FinishGuidance);
    ExpectDefault<FlagPayload>(MessageId::StopDialogue);
    ExpectDefault<FlagPayload>(MessageId::LeaveTurret);
    ExpectDefault<FlagPayload>(MessageId::BrakeVehicle);
    ExpectDefault<PartPayload>(MessageId::ReplacePart);
    ExpectDefault<BlastPayload>(MessageId::BlastRequest);
    ExpectDefault<ImpactPayload>(MessageId::Impact);
    ExpectDefault<PartsPayload>(MessageId::ReplaceParts);
    ExpectDefault<AnimationSetPayload>(MessageId::LoadAnimationSet);
    ExpectDefault<SkipNodesPayload>(MessageId::SkipGuidanceNodes);
    ExpectDefault<StateMachinePayload>(MessageId::SetStateMachineNode);
    ExpectDefault<GuidanceNodePayload>(MessageId::EnterGuidanceNode);
    ExpectDefault<MixerPresetPayload>(MessageId::QueueMixerPreset);
    ExpectDefault<MixerPresetPayload>(MessageId::UnqueueMixerPreset);
    ExpectDefault<MixerPresetPayload>(MessageId::Unnamed40);
    ExpectDefault<EffectSetPayload>(MessageId::RunMenuAction);
    ExpectDefault<EndGamePayload>(MessageId::EndGame);
    ExpectDefault<JoinSquadPayload>(MessageId::JoinSquad);
    ExpectDefault<TargetPayload>(MessageId::AddTarget);
    ExpectDefault<RemoveTargetPayload>(MessageId::RemoveTarget);
    ExpectDefault<TargetFilterPayload>(MessageId::SetTargetFilter);
    ExpectDefault<StancePayload>(MessageId::SetStance);
    ExpectDefault<ActionSetPayload>(MessageId::SetActionsDisabled);
    ExpectDefault<ActionSetPayload>(MessageId::SetActionsEnabled);
    ExpectDefault<EntityConePayload>(MessageId::LookAtEntity);
    ExpectDefault<VehicleSpeedPayload>(MessageId::SetVehicleSpeed);
    ExpectDefault<PromptPayload>(MessageId::ShowPrompt);
}
}
