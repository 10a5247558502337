#include "entity/core/entity_record.h"

#include "core/memory/aligned.h"
#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
#include "entity/core/base_entity.h"
#include "entity/core/client_object.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "entity/core/state_requests.h"
#include "resources/chunks/chunk_file.h"

namespace Kovra
{
namespace
{
constexpr u32 kHeaderSize = 24;
constexpr u16 kLookAtTriggerClass = 35;
constexpr EntityId kFirstRestrictedId = 950'000, kLastRestrictedId = 989'999;

bool sIsReadingSavedState;
bool sIsRestricted;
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

/// Whether a record for the id may be read: nobody has it, or who has it lets itself be read anew.
static bool IsFreeFor(const EntityObject *present, u16 classId)
{
    return !present || (present->AcceptsReinstantiation() && present->GetClassId() == classId);
}

bool InstantiateLevelEntity(u32 flags, EntityId id, u16 classId, Span<const u8> body)
{
    if (id > kLastEntityId)
    {
        return false;
    }
    KeepEntityIdsAbove(id);
    if (RunsEntities() && !(flags & RecordHasNoEntity))
    {
        MemoryStream stream(body);
        const bool isMade = IsFreeFor(FindEntity(id), classId) && CreateEntityFromStream(classId, id, stream);
        if (isMade || stream.HasFailed())
        {
            CheckRecordEnd(stream, "entity");
        }
        if (!isMade)
        {
            return false;
        }
    }
    if (!KeepsClientObjects() || (flags & RecordHasNoClient))
    {
        return true;
    }
    if (!IsFreeFor(FindClientObject(id), classId))
    {
        return false;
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
    return isMade;
}

u32 WriteEntityChunk(const BaseEntity &entity, u32 flags, Stream &stream)
{
    BeginChunk(stream, ChunkCode("ENTI"), 0, flags);
    WriteStreamU32(stream, entity.GetId());
    WriteStreamU16(stream, entity.GetClassId());
    AlignStreamWrite(stream);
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
