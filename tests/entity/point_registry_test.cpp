#include "tests/entity/logic_fixture.h"

#include "entity/classes/places/point_registry.h"
#include "resources/chunks/buffer_streams.h"
#include "resources/chunks/state_chunks.h"

namespace Kovra
{
namespace
{
class PointRegistryTest : public LogicTest
{
protected:
    void SetUp() override
    {
        LogicTest::SetUp();
        CreatePointRegistry();
        PointRegistry registry;
        for (const u32 id : {5u, 6u, 6u})
        {
            RegisteredPoint point;
            point.mId = id;
            point.mPosition.x = f32(registry.mPoints.GetCount());
            point.mLinks.GrowAndAppend(id + 1);
            registry.mPoints.GrowAndAppend(std::move(point));
        }
        ChunkFileWriter file;
        WritePointChunk(registry, file);
        MemoryStream stream(file.Finish());
        ASSERT_TRUE(ReadChunks(stream, "points"));
        ASSERT_EQ(GetPointRegistry().mPoints.GetCount(), 3u);
    }

    void TearDown() override
    {
        ResetPointRegistry();
        LogicTest::TearDown();
    }

    template <class Payload, u32 N>
    static void Change(MessageId id, const Payload &payload, const u32 (&words)[N])
    {
        EntityMessage *message = CreateEntityMessage(id, sizeof(payload) + sizeof(words));
        ASSERT_NE(message, nullptr);
        __builtin_memcpy(message->mPayload, &payload, sizeof(payload));
        __builtin_memcpy(static_cast<u8 *>(message->mPayload) + sizeof(payload), words, sizeof(words));
        message->mAddress = ToEngineSystem;
        PostEntityMessage(message);
    }

    static u32 GetState(u32 id) { return GetPointRegistry().FindLevelRecord(id)->mState; }
};
}

TEST_F(PointRegistryTest, MessagesChangeRecordsAndSavedStatesKeepThem)
{
    const RegisteredPoint *point = GetPointRegistry().FindLevelRecord(6);
    ASSERT_NE(point, nullptr);
    EXPECT_EQ(point->mPosition.x, 1) << "the first of two with one number";
    Change(MessageId::SetLevelRecords, LevelRecordsPayload{0xF0, 0xFF, 3}, {6, kNoEntity, 77});
    EXPECT_EQ(GetState(6), 0xF1u);
    EXPECT_EQ(GetState(5), 1u);
    Change(MessageId::SetLevelRecords, LevelRecordsPayload{~0u, 0, 50}, {6});
    EXPECT_EQ(GetState(6), 0xF1u) << "it says that it has more records than it has";
    Change(MessageId::SetLevelRecordWords, LevelRecordWordsPayload{6, 2}, {8, 9});
    ASSERT_EQ(point->mLinks.GetCount(), 2u);
    EXPECT_EQ(point->mLinks[1], 9u);

    GrowableBufferStream state;
    ASSERT_TRUE(WriteState(state));
    Change(MessageId::SetLevelRecords, LevelRecordsPayload{~0u, 3, 2}, {5, 6});
    EXPECT_TRUE(ReadState(state));
    EXPECT_EQ(GetState(5), 1u);
    EXPECT_EQ(GetState(6), 0xF1u);
}
}
