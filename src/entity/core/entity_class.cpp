#include "entity/core/entity_class.h"

#include "core/console/print.h"
#include "core/streams/stream.h"
#include "entity/core/base_entity.h"
#include "entity/core/client_object.h"
#include "entity/core/entity_lists.h"
#include "entity/core/entity_record.h"
#include "entity/core/state_requests.h"
#include "entity/messages/entity_message.h"
#include "resources/chunks/chunk_file.h"

namespace Kovra
{
namespace
{
constexpr u32 kEngineClassCount = 98; // 0 is none
constexpr u32 kGameClassCount = 64;
constexpr u16 kFirstGameClass = 0x8000;

const EntityClass *sClasses[kEngineClassCount + kGameClassCount];
}

/// Returns null if no class can have this id.
static const EntityClass **FindSlot(u16 classId)
{
    const u32 gameIndex = static_cast<u32>(classId - kFirstGameClass);
    if (classId >= kFirstGameClass)
    {
        return gameIndex < kGameClassCount ? &sClasses[kEngineClassCount + gameIndex] : nullptr;
    }
    return classId != 0 && classId < kEngineClassCount ? &sClasses[classId] : nullptr;
}

bool RegisterEntityClass(const EntityClass &entityClass)
{
    const EntityClass **slot = FindSlot(entityClass.mId);
    if (!slot || *slot)
    {
        return false;
    }
    *slot = &entityClass;
    return true;
}

const EntityClass *FindEntityClass(u16 classId)
{
    const EntityClass **slot = FindSlot(classId);
    return slot ? *slot : nullptr;
}

void RegisterEntityClasses(Span<const EntityClass *const> classes)
{
    for (const EntityClass *entityClass : classes)
    {
        if (!RegisterEntityClass(*entityClass))
        {
            const EntityClass *other = FindEntityClass(entityClass->mId);
            ConsolePrint(u"%s can't have the id %u: %s",
                         entityClass->mName,
                         entityClass->mId,
                         other ? other->mName : "no class can");
        }
    }
}

void InitEntityClasses()
{
    RegisterGameEntityClasses();
    RegisterEngineEntityClasses();
    SetChunkReader(ChunkCode("ENTI"), ReadEntitySaveChunk);
    SetStateChunkReader(ChunkCode("ENTI"), ReadEntitySaveChunk);
}

void ShutdownEntityClassTables()
{
    for (const EntityClass *&entityClass : sClasses)
    {
        entityClass = nullptr;
    }
    SetChunkReader(ChunkCode("ENTI"), nullptr);
    SetStateChunkReader(ChunkCode("ENTI"), nullptr);
    ResetStateRequests();
}

BaseEntity *CreateEntityOfClass(u16 classId, EntityId id)
{
    const EntityClass *entityClass = FindEntityClass(classId);
    const bool canCreate = entityClass && entityClass->mCreate && !IsWorldBeingTornDown();
    return canCreate ? entityClass->mCreate(id) : nullptr;
}

BaseEntity *CreateEntityFromStream(u16 classId, EntityId id, Stream &stream)
{
    BaseEntity *entity = CreateEntityOfClass(classId, id);
    if (entity)
    {
        entity->Read(stream);
        if (stream.HasFailed())
        {
            entity->MarkForDestroy();
            return nullptr;
        }
    }
    return entity;
}

bool CallEntityClassMessageHook(u16 messageId, u16 classId)
{
    const EntityClass *entityClass = FindEntityClass(classId);
    return entityClass && entityClass->mMessageHook && entityClass->mMessageHook(messageId, classId);
}

static ClientObject *StartLate(ClientObject *object)
{
    if (object && HasLevelStarted())
    {
        object->OnLevelStarted();
    }
    return object;
}

bool HandleClassMessage(const EntityMessage &message)
{
    const EntityClass *entityClass = FindEntityClass(message.mSenderClass);
    if (!entityClass)
    {
        return false;
    }
    if (message.mId == MessageId::ClassState)
    {
        if (entityClass->mOnState && StartLate(entityClass->mOnState(message)))
        {
            return true;
        }
        if (entityClass->mOnCreate)
        {
            // The state alone isn't enough to make this one.
            RequestClassState(message);
            return true;
        }
    }
    else if (message.mId == MessageId::CreateClient && entityClass->mOnCreate)
    {
        return StartLate(entityClass->mOnCreate(message)) != nullptr;
    }
    return false;
}
}
