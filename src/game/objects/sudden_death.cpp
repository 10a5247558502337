#include "game/objects/sudden_death.h"

#include "core/streams/primitives.h"
#include "entity/core/entity_class.h"

namespace Kovra
{
static SuddenDeath *sInstance;

SuddenDeath::SuddenDeath(EntityId id) : BaseEntity(kClass, id)
{
    SetUpdateListExcluded(true);
    RemoveFromSyncTable(*this);
    sInstance = this;
}

SuddenDeath::~SuddenDeath()
{
    sInstance = sInstance == this ? nullptr : sInstance;
}

void SuddenDeath::Announce(bool begins)
{
    if (sInstance && IsEntityLive(*sInstance))
    {
        sInstance->FireEvent(begins ? EventBegins : EventEnds);
    }
}

void SuddenDeath::Read(Stream &stream)
{
    ReadStreamU32(stream); // the version
    BaseEntity::Read(stream);
    SetUpdateListExcluded(true);
}

void SuddenDeath::Write(Stream &stream) const
{
    WriteStreamU32(stream, 1);
    BaseEntity::Write(stream);
}

/// Reuses the existing instance for a level's second record.
static BaseEntity *CreateSuddenDeath(EntityId id)
{
    return sInstance && !sInstance->IsMarkedForDestroy() ? sInstance : CreateEntity<SuddenDeath>(id);
}

extern const EntityClass DRAVIK2_ENTITYCLASS_SUDDEN_DEATH = {
    .mId = SuddenDeath::kClass,
    .mName = "DRAVIK2_ENTITYCLASS_SUDDEN_DEATH",
    .mCreate = CreateSuddenDeath,
};
}
