#include "world/object_types.h"

#include "resources/chunks/chunk_file.h"
#include "world/compound_object.h"
#include "world/model_object.h"
#include "world/object_state.h"
#include "world/object_store.h"
#include "world/shown_objects.h"
#include "world/timed_objects.h"
#include "world/world_objects.h"

#include <new>

namespace Kovra
{
namespace
{
struct TypeEntry
{
    TemplateCreator mTemplate = nullptr;
    WorldObjectCreator mObject = nullptr;
    ObjectStateCreator mState = nullptr;
};

/// The engine's kinds stand first, then room for 13 of the game's.
struct ObjectTypeRegistry
{
    TypeEntry mTypes[32];
    ContainerCreator mContainer = nullptr;
    ContainerClientCreator mContainerClient = nullptr;
};
constexpr u32 kEngineTypes = 19;
constexpr u32 kFirstGameType = 0x8000;

ObjectTypeRegistry sRegistry;
}

static TypeEntry *FindTypeEntry(u32 type)
{
    const u32 index = type >= kFirstGameType ? type - kFirstGameType + kEngineTypes : type - 1;
    const bool isKnown = type >= kFirstGameType ? index < 32 : index < kEngineTypes;
    return isKnown ? &sRegistry.mTypes[index] : nullptr;
}

template <class Creator>
static void EnterCreator(Creator &slot, Creator creator, bool replace)
{
    slot = replace || !slot ? creator : slot;
}

void RegisterContainerCreator(ContainerCreator creator, bool replace)
{
    EnterCreator(sRegistry.mContainer, creator, replace);
}

void RegisterContainerClientCreator(ContainerClientCreator creator, bool replace)
{
    EnterCreator(sRegistry.mContainerClient, creator, replace);
}

ObjectTemplate *CreateTemplateByType(u32 type)
{
    const TypeEntry *entry = FindTypeEntry(type);
    ObjectTemplate *objectTemplate = entry && entry->mTemplate ? entry->mTemplate() : nullptr;
    if (objectTemplate)
    {
        objectTemplate->mType = WorldObjectType(type);
    }
    return objectTemplate;
}

WorldObject *CreateWorldObjectByType(ObjectTemplate &objectTemplate, ContainerRecord &record, WorldObject *outer)
{
    const TypeEntry *entry = FindTypeEntry(u32(objectTemplate.mType));
    return entry && entry->mObject ? entry->mObject(objectTemplate, record, outer) : nullptr;
}

ObjectState *CreateObjectStateByType(ObjectTemplate &objectTemplate, ObjectStateOwner &owner, ObjectState *outer)
{
    const TypeEntry *entry = FindTypeEntry(u32(objectTemplate.mType));
    return entry && entry->mState ? entry->mState(objectTemplate, owner, outer) : nullptr;
}

BaseEntity *CreateRegisteredContainer(EntityId id)
{
    return sRegistry.mContainer ? sRegistry.mContainer(id) : nullptr;
}

ClientObject *CreateRegisteredContainerClient(EntityId id)
{
    return sRegistry.mContainerClient ? sRegistry.mContainerClient(id) : nullptr;
}

// The engine's kinds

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
static constexpr TypeEntry kTypes[kEngineTypes] = {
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

void StartObjectTypes()
{
    sRegistry = {};
    for (u32 index = 0; index < kEngineTypes; ++index)
    {
        sRegistry.mTypes[index] = kTypes[index];
    }
    SetChunkReader(ChunkCode("CONA"), ReadTemplateChunk);
}
}
