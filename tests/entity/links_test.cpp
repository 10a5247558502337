#include "tests/entity/logic_fixture.h"

#include "core/streams/record_fields.h"

#include <cstring>

namespace Kovra
{
using EventLinks = LogicTest;

static BaseEntity &MakeEntity(EntityId id, std::initializer_list<EventLinkRef> links)
{
    auto &entity = *new BaseEntity(1, id);
    EXPECT_TRUE(entity.SetEventLinks({links.begin(), static_cast<u32>(links.size())}));
    return entity;
}

/// A set whose only link tells the listener a number after a while.
static EventLinkSet MakeDelayedSet(EntityId listener, u32 number, f32 delay)
{
    EventLinkSet set;
    set.AddLink(MessageId::TriggerInput, listener, WordPayload{number}, delay);
    return set;
}

TEST_F(EventLinks, ClimbToActiveParentsAndEndInCircles)
{
    LoadNumberedLinks(4);
    BaseEntity &child = MakeEntity(1, {{2, 0}, {2, kNoLinkSet}, {5, 3}, {2, 1}, {2, 4000}});
    BaseEntity &parent = MakeEntity(2, {{2, 2}});
    child.mParent = 2;
    FireEntityEvent(child, 2);
    EXPECT_EQ(TakeHeard(), "0 1 2 ");
    parent.mParent = 1;
    FireEntityEvent(child, 2);
    EXPECT_EQ(TakeHeard(), "0 1 2 ") << "each fires once, though they are each other's parents";
    parent.SetEntityFrozen(true);
    FireEntityEvent(child, 2);
    EXPECT_EQ(TakeHeard(), "0 1 ");
}

TEST_F(EventLinks, OwnerMayChangeWhileItsLinksAreDelivered)
{
    LoadNumberedLinks(3);
    BaseEntity &entity = MakeEntity(1, {{2, 0}, {2, 1}, {2, 2}});
    sOnHeard = [&](const EntityMessage &message)
    {
        switch (message.GetPayload<WordPayload>()->mValue)
        {
        case 0: // other links, in other memory
        {
            const EventLinkRef links[] = {{9, 0}, {2, 2}};
            EXPECT_TRUE(entity.SetEventLinks(links));
            break;
        }
        case 2:
            entity.MarkForDestroy();
            LoadNumberedLinks(1);
            entity.SetEventLinks({});
        }
    };
    FireEntityEvent(entity, 2);
    EXPECT_EQ(TakeHeard(), "0 2 ");
    UpdateEntities();
    EXPECT_EQ(FindEntity(1), nullptr);
}

TEST_F(EventLinks, DelayedOnesComeInTheOrderOfTheirTimes)
{
    std::vector<EventLinkSet> sets;
    sets.push_back(MakeDelayedSet(kListener, 0, 0.5f));
    sets.push_back(MakeDelayedSet(kListener, 1, 0.2f));
    sets.push_back(MakeDelayedSet(kListener, 2, 5));
    sets.push_back(MakeDelayedSet(kListener, 3, 0));
    LoadLinks(sets);
    for (u16 set = 0; set < 4; ++set)
    {
        FireLinkSetByIndex(set, 7);
    }
    FireLinkSetByIndex(3, 7, 0.5f);
    EXPECT_EQ(TakeHeard(), "3 ");
    RunFrames(1, 0.1f);
    EXPECT_EQ(TakeHeard(), "");
    RunFrames(1, 0.5f);
    EXPECT_EQ(TakeHeard(), "1 0 3 ");
    EXPECT_EQ(GetDelayedLinkCount(), 1u);

    // Links that are due at the same time are sent in the order in which they were fired.
    for (const EntityId sender : {9u, 5u, 7u})
    {
        FireLinkSetByIndex(1, sender);
        FireLinkSetByIndex(3, sender, 0.2f);
        FireLinkSetByIndex(3, sender, 0.1f);
    }
    RunFrames(1, 0.1f);
    EXPECT_EQ(TakeHeard(), "3 3 3 ");
    RunFrames(1, 0.2f);
    EXPECT_EQ(TakeHeard(), "1 3 1 3 1 3 ");
}

TEST_F(EventLinks, FullQueueSendsTheNextOneAtOnce)
{
    std::vector<EventLinkSet> sets;
    sets.push_back(MakeDelayedSet(kListener, 0, 20));
    sets.push_back(MakeDelayedSet(kListener, 1, 2));
    sets.push_back(MakeDelayedSet(kListener, 2, 10));
    sets.push_back(MakeDelayedSet(kListener, 3, 1));
    LoadLinks(sets);
    for (u32 i = 0; i < 99; ++i)
    {
        FireLinkSetByIndex(0, 7);
    }
    FireLinkSetByIndex(1, 7);
    EXPECT_EQ(TakeHeard(), "");
    FireLinkSetByIndex(2, 7);
    EXPECT_EQ(TakeHeard(), "1 ");
    FireLinkSetByIndex(3, 7);
    EXPECT_EQ(TakeHeard(), "3 ");
    // A link that fires others when it is sent also finds the queue full.
    sOnHeard = [](const EntityMessage &) { FireLinkSetByIndex(0, 7); };
    RunFrames(1, 10);
    EXPECT_EQ(TakeHeard(), "2 ");
    EXPECT_EQ(GetDelayedLinkCount(), 100u);
}

TEST_F(EventLinks, CheckpointHoldsWhatIsStillToCome)
{
    std::vector<EventLinkSet> sets;
    sets.push_back(MakeDelayedSet(kListener, 5, 3));
    sets.push_back(MakeDelayedSet(kListener, 6, 2));
    LoadLinks(sets);
    MemoryStream empty;
    WriteSavedMessages(empty);
    EXPECT_EQ(empty.GetPosition(), 0u);
    FireLinkSetByIndex(0, 7);
    FireLinkSetByIndex(1, 7);
    RunFrames(1, 1);
    MemoryStream saved;
    WriteSavedMessages(saved);
    ClearDelayedLinks();
    FireLinkSetByIndex(1, 7);

    saved.SetPosition(0);
    EXPECT_TRUE(DispatchStateChunk(saved));
    RunFrames(1, 1.5f);
    EXPECT_EQ(TakeHeard(), "6 ");
    RunFrames(1, 1.5f);
    EXPECT_EQ(TakeHeard(), "5 ");
}

TEST_F(EventLinks, DamagedSavedMessagesAreDropped)
{
    MemoryStream body;
    const auto write = [&](MessageId id, u16 size, u32 bytes)
    {
        WriteStreamU16(body, static_cast<u16>(id));
        WriteStreamU16(body, size);
        for (const u32 word : {u32(kListener), 0u, 0u, 0u})
        {
            WriteStreamU32(body, word);
        }
        for (u32 i = 0; i < bytes; ++i)
        {
            WriteStreamU8(body, 1);
        }
        WriteStreamF32(body, 0);
        WriteStreamU32(body, 7);
    };
    WriteStreamU32(body, 103);
    write(MessageId::TriggerInput, 2, 2); // its receiver would read 4
    write(MessageId::Damage, 108, 108);   // links can't carry it
    for (u32 i = 0; i < 101; ++i)
    {
        write(MessageId::Trigger, 0, 0);
    }
    body.SetPosition(0);
    EXPECT_FALSE(ReadSavedMessages({.mVersion = 1}, body));
    EXPECT_EQ(GetDelayedLinkCount(), 0u);
    EXPECT_TRUE(ReadSavedMessages({.mVersion = 2}, body));
    EXPECT_EQ(GetDelayedLinkCount(), 100u);

    const Span<const u8> whole = body.GetData();
    for (u32 size = 0; size < 300; ++size)
    {
        const std::vector<u8> cut(whole.begin(), whole.begin() + size);
        MemoryStream stream(cut.data(), size);
        EXPECT_FALSE(ReadSavedMessages({.mVersion = 2}, stream));
    }
}

static std::vector<u8> WriteSet(const EventLinkSet &set)
{
    MemoryStream stream;
    WriteRecord(stream, set);
    return {stream.GetData().begin(), stream.GetData().end()};
}

TEST_F(EventLinks, EveryMessageSurvivesInLevelData)
{
    EventLinkSet set;
    for (const MessageKind &kind : GetMessageKinds())
    {
        if (kind.mId != MessageId::RunEffectSet) // becomes another one
        {
            ASSERT_NE(set.AddLink(kind.mId, 5, 1.5f), nullptr);
        }
    }
    EXPECT_EQ(set.AddLink(MessageId::Damage, 5), nullptr);
    EXPECT_EQ(set.AddLink(MessageId::SetCount, 5, WordPayload{}), nullptr);
    struct
    {
        u32 mCount = 1;
        LinkWeight mWeight{.mNode = 7, .mIsSet = 1, .mWeight = 0.5f};
    } const weights;
    ASSERT_NE(set.AddLink(MessageId::SetLinkWeights, 5, weights), nullptr);
    const std::vector<u8> written = WriteSet(set);
    const u32 size = static_cast<u32>(written.size());
    MemoryStream stream(written.data(), size);
    EventLinkSet read;
    ReadRecord(stream, read);
    EXPECT_EQ(stream.GetBytesLeft(), 0u);
    EXPECT_EQ(WriteSet(read), written);
    const LinkPayload &last = read.mLinks[read.mLinks.GetCount() - 1].mMessage;
    ASSERT_EQ(last.mSize, sizeof(weights));
    EXPECT_EQ(std::memcmp(last.mData, &weights, sizeof(weights)), 0);
    for (u32 cut = 0; cut < size; cut += 7)
    {
        const std::vector<u8> part(written.begin(), written.begin() + cut);
        MemoryStream cutStream(part.data(), cut);
        ReadRecord(cutStream, read);
        EXPECT_TRUE(cutStream.HasFailed()) << cut;
    }
}

TEST_F(EventLinks, OlderSetsAreRead)
{
    for (const u32 version : {5u, 9u, 10u, 11u})
    {
        for (const u32 padding : {0u, 1u})
        {
            MemoryStream stream;
            for (const u32 word : {1u, version, padding, 2u})
            {
                WriteStreamU32(stream, word);
            }
            const auto writeLink = [&](u16 id, u16 length, u32 payloadWords)
            {
                WriteStreamU16(stream, id);
                WriteStreamU16(stream, length);
                const u32 paddingWords = padding * (version >= 10 ? 2 : 1);
                const u32 sizeWords = version >= 11 && length ? 1 : 0;
                for (u32 i = 0; i < 3 + (version >= 6) + paddingWords; ++i)
                {
                    WriteStreamU32(stream, 0);
                }
                for (u32 i = 0; i < sizeWords; ++i)
                {
                    WriteStreamU32(stream, payloadWords * 4);
                }
                for (u32 i = 0; i < payloadWords; ++i)
                {
                    WriteStreamU32(stream, i * 42);
                }
            };
            writeLink(60000, 6, 2); // no such message any more
            writeLink(17, 8, 2);    // a version and a word
            if (padding)
            {
                WriteStreamU32(stream, 0);
            }
            stream.SetPosition(0);
            EventLinkSet set;
            ReadRecord(stream, set);
            EXPECT_FALSE(stream.HasFailed());
            EXPECT_EQ(stream.GetBytesLeft(), 0u) << version << " " << padding;
            ASSERT_EQ(set.mLinks.GetCount(), 2u);
            EXPECT_EQ(set.mLinks[0].mMessage.mId, MessageId::None);
            EXPECT_EQ(set.mLinks[1].mMessage.mSize, 4u);
            EXPECT_EQ(*static_cast<u32 *>(set.mLinks[1].mMessage.mData), 42u);
        }
    }
}

TEST_F(EventLinks, ThresholdsFireWhenAValueFallsThroughThem)
{
    LoadNumberedLinks(4);
    BaseEntity &entity = MakeEntity(1, {{15, 0}, {35, 1}, {114, 2}, {119, 3}});
    MakeEntity(2, {{35, 3}});
    entity.mParent = 2;
    FireThresholdEvents(entity, 100, 20);
    EXPECT_EQ(TakeHeard(), "1 2 ");
    FireThresholdEvents(entity, 20, 10);
    FireThresholdEvents(entity, 10, 30);
    EXPECT_EQ(TakeHeard(), "");
    FireScaledThresholdEvents(entity, 50, 40, 200);
    EXPECT_EQ(TakeHeard(), "1 ");
    FireScaledThresholdEvents(entity, 40, 0, 200);
    EXPECT_EQ(TakeHeard(), "0 ");
}

/// A level sends each message only once, and the connection to other machines may be bad.
TEST_F(EventLinks, AreSentReliably)
{
    LoadNumberedLinks(1);
    sOnHeard = [](const EntityMessage &message) { EXPECT_TRUE(message.mReliable); };
    FireLinkSetByIndex(0, 7);
    EXPECT_EQ(TakeHeard(), "0 ");
}

TEST_F(EventLinks, ChanceDecides)
{
    EventLinkSet set;
    set.AddLink(MessageId::Trigger, kListener)->mProbability = 0.25f;
    set.AddLink(MessageId::Untrigger, kListener)->mProbability = 0;
    for (u32 i = 0; i < 4000; ++i)
    {
        FireLinkSet(set, 7);
    }
    EXPECT_NEAR(static_cast<f64>(TakeHeard().size()), 2 * 1000, 2 * 150);
}
}
