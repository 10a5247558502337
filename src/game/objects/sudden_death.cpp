#include "game/objects/sudden_death.h"

#include "core/streams/record_fields.h"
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

void SuddenDeath::TransferFields(RecordFields &fields) const
{
    fields.Value(1u);
    BaseEntity::TransferFields(fields);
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
