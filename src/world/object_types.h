#pragma once

// Which classes belong to a kind of object. The game enters those of the containers that hold them.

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

// Null when there is no such kind or creator, or no memory.
[[nodiscard]] ObjectTemplate *CreateTemplateByType(u32 type);
[[nodiscard]] WorldObject *CreateWorldObjectByType(ObjectTemplate &objectTemplate, ContainerRecord &record,
                                                   WorldObject *outer);
[[nodiscard]] ObjectState *CreateObjectStateByType(ObjectTemplate &objectTemplate, ObjectStateOwner &owner,
                                                   ObjectState *outer);
[[nodiscard]] BaseEntity *CreateRegisteredContainer(EntityId id);
[[nodiscard]] ClientObject *CreateRegisteredContainerClient(EntityId id);
}
