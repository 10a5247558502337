#include "world/object_types.h"

#include "resources/chunks/chunk_file.h"
#include "world/compound_object.h"
#include "world/model_object.h"
#include "world/object_state.h"
#include "world/object_store.h"
#include "world/shown_objects.h"
#include "world/timed_objects.h"
#include "world/world_objects.h"

#include <iterator>
#include <new>

namespace Kovra
{
namespace
{
struct TypeEntry
{
    ObjectTemplate *(*mTemplate)();
    WorldObject *(*mObject)(ObjectTemplate &objectTemplate, ContainerRecord &record, WorldObject *outer);
    ObjectState *(*mState)(ObjectTemplate &objectTemplate, ObjectStateOwner &owner, ObjectState *outer); // may be null
};
}

template <class Template>
static ObjectTemplate *MakeTemplate()
{
    return new (std::nothrow) Template;
}

template <class Object, class Template>
static WorldObject *MakeObject(ObjectTemplate &objectTemplate, ContainerRecord &record, WorldObject *outer)
{
    if constexpr (requires { Object(static_cast<Template &>(objectTemplate), record, outer); })
    {
        return new (std::nothrow) Object(static_cast<Template &>(objectTemplate), record, outer);
    }
    else
    {
        return new (std::nothrow) Object(static_cast<Template &>(objectTemplate), record);
    }
}

template <class State, class Template>
static ObjectState *MakeState(ObjectTemplate &objectTemplate, ObjectStateOwner &owner, ObjectState *outer)
{
    if constexpr (requires { State(static_cast<Template &>(objectTemplate), owner, outer); })
    {
        return new (std::nothrow) State(static_cast<Template &>(objectTemplate), owner, outer);
    }
    else
    {
        return new (std::nothrow) State(static_cast<Template &>(objectTemplate), owner);
    }
}

template <class Template, class Object>
static constexpr TypeEntry MakeEntry()
{
    return {MakeTemplate<Template>, MakeObject<Object, Template>, nullptr};
}

template <class Template, class Object, class State>
static constexpr TypeEntry MakeEntry()
{
    return {MakeTemplate<Template>, MakeObject<Object, Template>, MakeState<State, Template>};
}

/// In the order of WorldObjectType.
static constexpr TypeEntry kTypes[] = {
    MakeEntry<ModelTemplate, ModelObject, ModelState>(),
    MakeEntry<SoundTemplate, SoundObject>(),
    MakeEntry<CompoundTemplate, CompoundObject, CompoundState>(),
    MakeEntry<AliasTemplate, AliasObject>(),
    MakeEntry<EffectObjectTemplate, EffectObject>(),
    MakeEntry<CoronaTemplate, CoronaObject>(),
    MakeEntry<LightShaftTemplate, LightShaftObject>(),
    MakeEntry<ProjectorTemplate, LightWorldObject>(),
    MakeEntry<LightTemplate, LightWorldObject>(),
    MakeEntry<ToggleTemplate, ToggleObject>(),
    MakeEntry<ColourCurveTemplate, ColourCurveObject>(),
    MakeEntry<ValueTemplate, ValueObject, ValueState>(),
    MakeEntry<MarkerTemplate, WorldObject>(),
    MakeEntry<CategoryMarkerTemplate, WorldObject>(),
    MakeEntry<MessagePulseTemplate, MessagePulseObject>(),
    MakeEntry<VolumePulseTemplate, VolumePulseObject>(),
    MakeEntry<TwoBodyConstraintTemplate, ConstraintObject, ConstraintState>(),
    MakeEntry<OneBodyConstraintTemplate, ConstraintObject, ConstraintState>(),
    MakeEntry<ShapeVolumeTemplate, ShapeVolumeObject, ShapeVolumeState>(),
};

static const TypeEntry *FindTypeEntry(u32 type)
{
    return type - 1 < std::size(kTypes) ? &kTypes[type - 1] : nullptr;
}

ObjectTemplate *CreateTemplateByType(u32 type)
{
    const TypeEntry *entry = FindTypeEntry(type);
    ObjectTemplate *objectTemplate = entry ? entry->mTemplate() : nullptr;
    if (objectTemplate)
    {
        objectTemplate->mType = WorldObjectType(type);
    }
    return objectTemplate;
}

WorldObject *CreateWorldObjectByType(ObjectTemplate &objectTemplate, ContainerRecord &record, WorldObject *outer)
{
    const TypeEntry *entry = FindTypeEntry(u32(objectTemplate.mType));
    return entry ? entry->mObject(objectTemplate, record, outer) : nullptr;
}

ObjectState *CreateObjectStateByType(ObjectTemplate &objectTemplate, ObjectStateOwner &owner, ObjectState *outer)
{
    const TypeEntry *entry = FindTypeEntry(u32(objectTemplate.mType));
    return entry && entry->mState ? entry->mState(objectTemplate, owner, outer) : nullptr;
}

// Containers

static ContainerCreator sCreateContainer;
static ContainerClientCreator sCreateContainerClient;

template <class Creator>
static void EnterCreator(Creator &slot, Creator creator, bool replace)
{
    slot = replace || !slot ? creator : slot;
}

void RegisterContainerCreator(ContainerCreator creator, bool replace)
{
    EnterCreator(sCreateContainer, creator, replace);
}

void RegisterContainerClientCreator(ContainerClientCreator creator, bool replace)
{
    EnterCreator(sCreateContainerClient, creator, replace);
}

BaseEntity *CreateRegisteredContainer(EntityId id)
{
    return sCreateContainer ? sCreateContainer(id) : nullptr;
}

ClientObject *CreateRegisteredContainerClient(EntityId id)
{
    return sCreateContainerClient ? sCreateContainerClient(id) : nullptr;
}

void StartObjectTypes()
{
    SetChunkReader(ChunkCode("CONA"), ReadTemplateChunk);
}
}
