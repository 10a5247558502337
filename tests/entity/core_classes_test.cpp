/*
 * Checks how entities are turned into records and back, for the classes that are registered.
 * WriteRecord, ReadAndWrite and MakesClientHalf serve CheckRecord, which compares a record with
 * what comes back from it and then tries it at shorter lengths. Further tests take records through
 * InstantiateLevelEntity and through a chunk file, and watch which ids are in use afterwards.
 * Entities are made with new or by the factory and are never deleted directly: they are marked,
 * and go when the queue is flushed or the world is torn down.
 */
#include "tests/entity/entity_fixture.h"

#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
#include "entity/core/entity_record.h"
#include "physics/force_volumes.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"

#include <set>
#include <vector>

namespace Kovra
{
namespace
{
using Bytes = std::vector<u8>;

/// Holds an array, as many classes do.
class ListEntity : public BaseEntity
{
public:
    static constexpr u16 kClass = 0x8031;

    explicit ListEntity(EntityId id) : BaseEntity(kClass, id) {}
    ~ListEntity() override { FreeHeap(mItems); }
    bool IsSaved() const override { return true; }
    bool AcceptsReinstantiation() const override { return mTakesRecords; }

    void Read(Stream &stream) override
    {
        BaseEntity::Read(stream);
        // Read also runs on an entity that already has items, when a record is read over a live
        // one. Without this the old array would leak.
        FreeHeap(mItems);
        mCount = ReadStreamCount(stream, sizeof(u32));
        mItems = static_cast<u32 *>(AllocHeapArray(sizeof(u32), mCount));
        for (u32 i = 0; i < mCount; ++i)
        {
            mItems[i] = ReadStreamU32(stream);
        }
        mLast = ReadStreamU8(stream);
    }
    void Write(Stream &stream) const override
    {
        BaseEntity::Write(stream);
        WriteStreamU32(stream, mCount);
        // The items go out as one block of mCount * 4 bytes but come back one u32 at a time, so
        // the stream and the machine must agree on the byte order. A new entity passes length 0
        // and a null pointer.
        WriteStreamBytes(stream, mCount * sizeof(u32), mItems);
        WriteStreamU8(stream, mLast);
    }

    u32 *mItems = nullptr;
    u32 mCount = 0;
    // Stored behind the array, so that a record without its final byte is incomplete even if the
    // array is empty.
    u8 mLast = 0;
    // While this is false, a record for the id of this entity is turned down and changes nothing.
    bool mTakesRecords = false;
};
constexpr EntityClass kListClass = {ListEntity::kClass, "list", CreateEntity<ListEntity>};

class EntityClasses : public EntityTest
{
protected:
    void SetUp() override
    {
        EntityTest::SetUp();
        ASSERT_TRUE(RegisterEntityClass(kListClass));
    }
    void TearDown() override
    {
        EntityTest::TearDown();
        DestroyAllForceVolumes(); // of conveyors
    }
};
}

static Bytes WriteRecord(const BaseEntity &entity)
{
    MemoryStream stream;
    entity.Write(stream);
    const Span<const u8> data = stream.GetData();
    // Copied, because the stream that holds the bytes ends with this function.
    return Bytes(data.begin(), data.end());
}

/// Returns what the class writes after it has read the record, or nothing if it refuses the record.
static Bytes ReadAndWrite(u16 classId, const Bytes &record, u32 size)
{
    // Exactly as much memory as there is data, so that the address sanitizer sees a read past its end.
    const Bytes exact(record.begin(), record.begin() + size);
    MemoryStream stream(exact.data(), size);
    BaseEntity *entity = CreateEntityFromStream(classId, kNoEntity, stream);
    const Bytes result = entity ? WriteRecord(*entity) : Bytes();
    if (entity)
    {
        entity->MarkForDestroy();
    }
    // Marking only queues the entity. It is deleted here, so that the many calls from CheckRecord
    // don't pile up entities.
    FlushDestroyQueue();
    return result;
}

/// Creates only the client half, as on a machine that isn't the host.
static bool MakesClientHalf(u16 classId, const Bytes &record, u32 size)
{
    constexpr EntityId kId = 5000;
    const Bytes exact(record.begin(), record.begin() + size);
    InstantiateLevelEntity(RecordHasNoEntity, kId, classId, {exact.data(), size});
    const bool isMade = FindClientObject(kId) != nullptr;
    // Frees kId again, since the next call uses the same one.
    TearDownWorld();
    return isMade;
}

// The whole record must come back byte for byte, and a client half must appear exactly if the
// class has mCreateWithData. Then each shorter length is tried: a record of 24 bytes is cut to 0,
// 1 and so on up to 23.
static void CheckRecord(const EntityClass &entityClass, const Bytes &record)
{
    const u32 size = static_cast<u32>(record.size());
    EXPECT_EQ(ReadAndWrite(entityClass.mId, record, size), record) << entityClass.mName;
    EXPECT_EQ(MakesClientHalf(entityClass.mId, record, size), entityClass.mCreateWithData != nullptr)
        << entityClass.mName;
    for (u32 cut = 0; cut < size; ++cut)
    {
        // Allowed if the class itself writes such a short record, as a constraint with a broken joint does.
        const Bytes written = ReadAndWrite(entityClass.mId, record, cut);
        // A failed ASSERT leaves only this function, so the caller goes on with its next record or
        // class.
        ASSERT_TRUE(written.empty() || written == Bytes(record.begin(), record.begin() + cut))
            << entityClass.mName << " takes " << cut << " of " << size << " bytes for whole";
        ASSERT_FALSE(MakesClientHalf(entityClass.mId, record, cut)) << entityClass.mName << " cut at " << cut;
    }
}

TEST_F(EntityClasses, RecordIsReadOverAnEntityThatAcceptsIt)
{
    constexpr EntityId kId = 5000;
    auto &entity = *new ListEntity(kId);
    entity.mLast = 7;
    const Bytes record = WriteRecord(entity);
    entity.mLast = 8;
    const Span<const u8> body = record;
    // The id is in use and the entity doesn't accept records, so the call fails and mLast keeps
    // its 8. Once mTakesRecords is set, the same call puts the recorded 7 into the same object,
    // and the count stays at 1.
    EXPECT_FALSE(InstantiateLevelEntity(0, kId, ListEntity::kClass, body));
    EXPECT_EQ(entity.mLast, 8);
    entity.mTakesRecords = true;
    EXPECT_TRUE(InstantiateLevelEntity(0, kId, ListEntity::kClass, body));
    EXPECT_EQ(entity.mLast, 7);
    EXPECT_EQ(GetEntityCount(), 1u);
}

// Every class that is registered takes part. Its empty record is varied byte by byte: where that changes a count or a
// flag, the class reads more, and what it then writes is a record with contents.
TEST_F(EntityClasses, RecordsSurviveAndCutOnesAreRefused)
{
    // The counter is wider than a class id: a u16 would wrap to 0 before it reached 0x10000, and
    // the loop would never end.
    for (u32 classId = 1; classId < 0x10000; ++classId)
    {
        const EntityClass *entityClass = FindEntityClass(static_cast<u16>(classId));
        BaseEntity *entity = entityClass ? CreateEntityOfClass(entityClass->mId, kNoEntity) : nullptr;
        if (!entity)
        {
            continue;
        }
        // Two links, one of them without a link set, so that the part of the record that belongs
        // to BaseEntity has contents too.
        const EventLinkRef links[] = {{1, 2}, {3, kNoLinkSet}};
        entity->SetEventLinks(links);
        const Bytes record = WriteRecord(*entity);
        entity->MarkForDestroy();
        FlushDestroyQueue();
        CheckRecord(*entityClass, record);

        // Holds the record lengths that have been checked. Only a new length is worth another
        // CheckRecord, which reads the record again for each of its bytes.
        std::set<size_t> sizes = {record.size()};
        for (u32 i = 0; i < record.size(); ++i)
        {
            Bytes varied = record;
            // Every byte really changes, and to a small number: 0 becomes 1, and 1 becomes 2.
            varied[i] = varied[i] == 1 ? 2 : 1;
            // The added bytes are zero and supply what a raised count asks for. If the low byte of
            // ListEntity's mCount goes from 0 to 1, one more item is read, and the record that is
            // written grows by four bytes.
            varied.resize(record.size() + 512);
            const Bytes other = ReadAndWrite(entityClass->mId, varied, static_cast<u32>(varied.size()));
            if (!other.empty() && sizes.insert(other.size()).second)
            {
                CheckRecord(*entityClass, other);
            }
        }
    }
}

TEST_F(EntityClasses, OlderBaseRecordsAreRead)
{
    // The first byte of each record tells its layout, 2 to 5. The last of them is two bytes
    // shorter, 22 instead of 24. All end with one link made of 7 and 8, but the 8 counts as the
    // link set only from layout 4 on; before that the result must be kNoLinkSet.
    const struct
    {
        Bytes mRecord;
        u8 mState;
        u16 mLinkSet;
    } cases[] = {
        {{2, 0, 0, 0, 5, 0, 0, 0, 6, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 7, 0, 8, 0}, 1, kNoLinkSet},
        {{3, 0, 0, 0, 5, 0, 0, 0, 6, 0, 0, 0, 0, 1, 1, 1, 1, 0, 0, 0, 7, 0, 8, 0}, 0, kNoLinkSet},
        {{4, 0, 0, 0, 5, 0, 0, 0, 6, 0, 0, 0, 1, 1, 0, 0, 1, 0, 0, 0, 7, 0, 8, 0}, 1, 8},
        {{5, 0, 0, 0, 5, 0, 0, 0, 6, 0, 0, 0, 3, 1, 1, 0, 0, 0, 7, 0, 8, 0}, 3, 8},
    };
    for (const auto &test : cases)
    {
        auto &entity = *new BaseEntity(1, kNoEntity);
        MemoryStream stream(test.mRecord.data(), static_cast<u32>(test.mRecord.size()));
        entity.Read(stream);
        EXPECT_FALSE(stream.HasFailed());
        // Nothing may be left over, or the fields of a derived class would be read from the wrong
        // place.
        EXPECT_EQ(stream.GetBytesLeft(), 0u) << int(test.mRecord[0]);
        EXPECT_TRUE(entity.mBlueprintName == 5 && entity.mBlueprintCategory == 6 && entity.IsFreezable());
        EXPECT_EQ(entity.GetEffectiveState(), test.mState);
        ASSERT_EQ(entity.GetEventLinks().mCount, 1u);
        EXPECT_EQ(entity.GetEventLinks()[0].mLinkSet, test.mLinkSet);
    }
}

TEST_F(EntityClasses, EntityTravelsAsAChunk)
{
    ChunkFileWriter writer;
    auto *entity = static_cast<ListEntity *>(CreateEntityOfClass(ListEntity::kClass, 500));
    EXPECT_EQ(WriteEntitySaveChunk(*entity, writer), 24u) << "19 bytes of any entity, 5 of this class";
    // The result 0 means that this entity adds nothing to the file, whose size is checked below.
    EXPECT_EQ(WriteEntitySaveChunk(*new BaseEntity(1, kNoEntity), writer), 0u);
    const Span<const u8> file = writer.Finish();
    EXPECT_EQ(file.mCount, 8 + 24 + 24 + 4u);
    TearDownWorld();

    // Each call starts a new stream over the same bytes, so one file can be loaded repeatedly. The
    // writer has to live as long, since the span doesn't own its data.
    const auto read = [&]
    {
        MemoryStream stream(file);
        return ReadChunks(stream, "test");
    };
    ASSERT_TRUE(read());
    ASSERT_NE(FindEntity(500), nullptr);
    EXPECT_EQ(FindEntity(500)->GetClassId(), ListEntity::kClass);
    read();
    EXPECT_EQ(GetEntityCount(), 1u) << "a live entity holds the id";
    FindEntity(500)->MarkForDestroy();
    // The marked entity no longer holds id 500, so only the restriction can keep the record from
    // making a new one. The last read, without it, proves that.
    RestrictEntityRecords(true);
    read();
    EXPECT_EQ(FindEntity(500), nullptr);
    RestrictEntityRecords(false);
    read();
    EXPECT_NE(FindEntity(500), nullptr);
}

TEST_F(EntityClasses, RecordsAreCheckedBeforeAnythingIsMade)
{
    BaseEntity *model = CreateEntityOfClass(ListEntity::kClass, kNoEntity);
    const Bytes record = WriteRecord(*model);
    const Span<const u8> body(record.data(), static_cast<u32>(record.size()));
    model->MarkForDestroy();
    FlushDestroyQueue();

    EXPECT_FALSE(InstantiateLevelEntity(0, 1, 1234, body)) << "no such class";
    EXPECT_FALSE(InstantiateLevelEntity(0, 0xFFFFFFFF, ListEntity::kClass, body)) << "messages can't carry the id";
    // A whole record of this class has at least 24 bytes, so 10 are refused, and id 1 must stay
    // unused.
    EXPECT_FALSE(InstantiateLevelEntity(0, 1, ListEntity::kClass, {body.mData, 10}));
    EXPECT_EQ(FindEntity(1), nullptr);
    // Succeeds although no entity is made: the flag says that the record has none.
    EXPECT_TRUE(InstantiateLevelEntity(RecordHasNoEntity, 1, ListEntity::kClass, body));
    EXPECT_EQ(FindEntity(1), nullptr);
    // A level may bring ids beyond those handed out so far. The next allocated id must then follow
    // the highest one, here 12,000,001, or two entities would share an id.
    EXPECT_TRUE(InstantiateLevelEntity(0, 12'000'000, ListEntity::kClass, body));
    EXPECT_EQ(AllocateEntityId(), 12'000'001u);
    // Nothing can follow the last id, so allocation has to find one that isn't above it.
    EXPECT_TRUE(InstantiateLevelEntity(0, kLastEntityId, ListEntity::kClass, body));
    EXPECT_LE(AllocateEntityId(), kLastEntityId);
}

TEST_F(EntityClasses, FirstRegistrationStays)
{
    static constexpr EntityClass kOther = {ListEntity::kClass, "other"};
    EXPECT_FALSE(RegisterEntityClass(kOther));
    EXPECT_STREQ(FindEntityClass(ListEntity::kClass)->mName, "list");
    // Ids that registration refuses. No entity can be created from them either.
    for (const u16 id : {0, 98, 0x7FFF, 0xFFFF})
    {
        static EntityClass sOdd = {0, "odd"};
        sOdd.mId = id;
        EXPECT_FALSE(RegisterEntityClass(sOdd)) << id;
        EXPECT_EQ(CreateEntityOfClass(id), nullptr);
    }
}
}
