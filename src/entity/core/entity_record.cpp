#include "entity/core/entity_record.h"

#include "core/containers/dynamic_array.h"
#include "core/memory/aligned.h"
#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
#include "core/text/format.h"
#include "entity/core/base_entity.h"
#include "entity/core/client_object.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "entity/core/state_requests.h"
#include "resources/chunks/chunk_file.h"

#include <utility>

namespace Kovra
{
namespace
{
constexpr u32 kHeaderSize = 24;
constexpr u16 kLookAtTriggerClass = 35;
constexpr EntityId kFirstRestrictedId = 950'000, kLastRestrictedId = 989'999;

struct ClientRecord
{
    EntityId mId = kNoEntity;
    u16 mClassId = 0;
    DynamicArray<u8> mBody;
};

bool sIsReadingSavedState;
bool sIsRestricted;
DynamicArray<ClientRecord> sClientRecords;
}

void SetReadingSavedState(bool reading)
{
    sIsReadingSavedState = reading;
}

bool IsReadingSavedState()
{
    return sIsReadingSavedState;
}

void RestrictEntityRecords(bool restricted)
{
    sIsRestricted = restricted;
}

/// Reads the record into the object that already has its id.
static bool ReadAnew(EntityObject &present, u16 classId, Span<const u8> body)
{
    if (!present.AcceptsReinstantiation() || present.GetClassId() != classId)
    {
        return false;
    }
    MemoryStream stream(body);
    present.Read(stream);
    if (stream.HasFailed())
    {
        present.MarkForDestroy();
    }
    return !stream.HasFailed();
}

static bool InstantiateEntity(u32 flags, EntityId id, u16 classId, Span<const u8> body)
{
    if (BaseEntity *present = FindEntity(id))
    {
        return ReadAnew(*present, classId, body);
    }
    MemoryStream stream(body);
    BaseEntity *entity = CreateEntityFromStream(classId, id, stream);
    if (entity || stream.HasFailed())
    {
        CheckRecordEnd(stream, "entity");
    }
    if (entity)
    {
        entity->mLacksClient = (flags & RecordHasNoClient) != 0;
    }
    return entity != nullptr;
}

static void KeepClientRecord(EntityId id, u16 classId, Span<const u8> body)
{
    ClientRecord record;
    record.mId = id;
    record.mClassId = classId;
    if (sClientRecords.GrowArray() && record.mBody.ReserveArray(body.mCount))
    {
        for (const u8 byte : body)
        {
            record.mBody.AppendToArray(byte);
        }
        sClientRecords.AppendToArray(std::move(record));
    }
}

/// Most classes have no client half that is created from the record.
static bool InstantiateClient(EntityId id, u16 classId, Span<const u8> body)
{
    if (ClientObject *present = FindClientObject(id))
    {
        return ReadAnew(*present, classId, body);
    }
    const EntityClass *entityClass = FindEntityClass(classId);
    if (classId == kLookAtTriggerClass)
    {
        RequestEntityState(id, classId);
    }
    else if (entityClass && entityClass->mCreateWithData)
    {
        MemoryStream stream(body);
        ClientObject *client = entityClass->mCreateWithData(id, stream);
        if (client && stream.HasFailed())
        {
            client->MarkForDestroy();
        }
    }
    return true;
}

bool InstantiateLevelEntity(u32 flags, EntityId id, u16 classId, Span<const u8> body)
{
    if (id > kLastEntityId)
    {
        return false;
    }
    KeepEntityIdsAbove(id);
    if (RunsEntities() && !(flags & RecordHasNoEntity) && !InstantiateEntity(flags, id, classId, body))
    {
        return false;
    }
    if (!KeepsClientObjects() || (flags & RecordHasNoClient) || id == kNoEntity)
    {
        return true;
    }
    const bool isMade = InstantiateClient(id, classId, body);
    // Where the entity lives, its own record brings the client half back after a restart.
    const bool comesAlone = !RunsEntities() || (flags & RecordHasNoEntity);
    if (isMade && comesAlone && FindClientObject(id))
    {
        KeepClientRecord(id, classId, body);
    }
    return isMade;
}

bool ReadEntitySaveChunk(const ChunkHeader &header, Stream &stream)
{
    const EntityId id = header.mMore[0];
    const u16 classId = static_cast<u16>(header.mMore[1]);
    if (header.mSize < kHeaderSize || (sIsRestricted && (id < kFirstRestrictedId || id > kLastRestrictedId)))
    {
        return false;
    }
    // Both halves read the same bytes.
    const u32 size = CheckStreamCount(stream, header.mSize - kHeaderSize, 1);
    void *body = AllocHeap(size + 1);
    const bool isMade = body && ReadStreamBytes(stream, size, body) &&
                        InstantiateLevelEntity(header.mFourth, id, classId, {static_cast<u8 *>(body), size});
    FreeHeap(body);
    if (const BaseEntity *present = isMade ? nullptr : FindEntity(id))
    {
        static char sReason[80]; // streams don't copy it
        FormatString(sReason,
                     sizeof(sReason),
                     "entity %d of class %d: there is one of class %d already",
                     id,
                     u32(classId),
                     u32(present->GetClassId()));
        stream.Fail(sReason);
    }
    return isMade;
}

static void BeginEntityChunk(u32 flags, EntityId id, u16 classId, Stream &stream)
{
    BeginChunk(stream, ChunkCode("ENTI"), 0, flags);
    WriteStreamU32(stream, id);
    WriteStreamU16(stream, classId);
    AlignStreamWrite(stream);
}

void WriteClientRecords(Stream &stream)
{
    for (const ClientRecord &record : sClientRecords)
    {
        if (FindClientObject(record.mId))
        {
            BeginEntityChunk(RecordHasNoEntity, record.mId, record.mClassId, stream);
            WriteStreamBytes(stream, record.mBody.GetCount(), record.mBody.GetData());
            EndChunk(stream);
        }
    }
}

void ForgetClientRecords()
{
    sClientRecords.ClearBuffer();
}

u32 WriteEntityChunk(const BaseEntity &entity, u32 flags, Stream &stream)
{
    BeginEntityChunk(flags, entity.GetId(), entity.GetClassId(), stream);
    const u32 start = stream.GetPosition();
    entity.Write(stream);
    const u32 size = stream.GetPosition() - start;
    EndChunk(stream);
    return size;
}

u32 WriteEntitySaveChunk(const BaseEntity &entity, Stream &stream)
{
    if (!entity.IsSaved())
    {
        return 0;
    }
    const u32 flags = entity.SavesWithoutClient() ? u32(RecordHasNoClient) : 0;
    return WriteEntityChunk(entity, flags, stream);
}
}
