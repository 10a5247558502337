#pragma once

// Which classes belong to a kind of object. The engine's enter themselves first; the game may put its own in their
// place.

#include "entity/core/base_entity.h"
#include "entity/core/client_object.h"
#include "world/object_template.h"

namespace Kovra
{
using TemplateCreator = ObjectTemplate *(*)();
using WorldObjectCreator = WorldObject *(*)(ObjectTemplate &objectTemplate, ContainerRecord &record,
                                            WorldObject *outer);
using ObjectStateCreator = ObjectState *(*)(ObjectTemplate &objectTemplate, ObjectStateOwner &owner,
                                            ObjectState *outer);
using ContainerCreator = BaseEntity *(*)(EntityId id);
using ContainerClientCreator = ClientObject *(*)(EntityId id);

// All keep the first entry unless `replace` is set. A type without a place in the registry is ignored.
void RegisterContainerCreator(ContainerCreator creator, bool replace);
void RegisterContainerClientCreator(ContainerClientCreator creator, bool replace);

// Null when there is no creator, or no memory.
[[nodiscard]] ObjectTemplate *CreateTemplateByType(u32 type);
[[nodiscard]] WorldObject *CreateWorldObjectByType(ObjectTemplate &objectTemplate, ContainerRecord &record,
                                                   WorldObject *outer);
[[nodiscard]] ObjectState *CreateObjectStateByType(ObjectTemplate &objectTemplate, ObjectStateOwner &owner,
                                                   ObjectState *outer);
[[nodiscard]] BaseEntity *CreateRegisteredContainer(EntityId id);
[[nodiscard]] ClientObject *CreateRegisteredContainerClient(EntityId id);
}
