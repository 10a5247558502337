#pragma once

// The classes of each kind of object. The game registers those of the containers that hold them.

#include "entity/core/base_entity.h"
#include "entity/core/client_object.h"
#include "world/object_template.h"

namespace Kovra
{
using ContainerCreator = BaseEntity *(*)(EntityId id);
using ContainerClientCreator = ClientObject *(*)(EntityId id);

// Both keep the first entry unless `replace` is set.
void RegisterContainerCreator(ContainerCreator creator, bool replace);
void RegisterContainerClientCreator(ContainerClientCreator creator, bool replace);

// These return null if there is no such kind or creator, or if out of memory.
[[nodiscard]] ObjectTemplate *CreateTemplateByType(u32 type);
[[nodiscard]] WorldObject *CreateWorldObjectByType(ObjectTemplate &objectTemplate, ContainerRecord &record,
                                                   WorldObject *outer);
[[nodiscard]] ObjectState *CreateObjectStateByType(ObjectTemplate &objectTemplate, ObjectStateOwner &owner,
                                                   ObjectState *outer);
[[nodiscard]] BaseEntity *CreateRegisteredContainer(EntityId id);
[[nodiscard]] ClientObject *CreateRegisteredContainerClient(EntityId id);
}
