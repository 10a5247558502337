#pragma once

// What a world object is made from. A template belongs to the load sets that brought it; objects keep a pointer to it,
// and are gone before those are unloaded.

#include "world/state_words.h"

namespace Kovra
{
class ContainerRecord;
class ObjectState;
class ObjectStateOwner;
class Stream;
class WorldObject;
struct Blueprint;

/// As in data files.
enum class WorldObjectType : u32
{
    None,
    Model,
    Sound,
    Compound,
    Alias,
    Effect,
    Corona,
    LightShaft,
    Projector,
    Light,
    Toggle,
    ColourCurve,
    Value,
    Marker,
    CategoryMarker,
    MessagePulse,
    VolumePulse,
    TwoBodyConstraint,
    OneBodyConstraint,
    ShapeVolume,
};

inline constexpr u32 TypeBit(WorldObjectType type)
{
    return 1u << (u32(type) & 31);
}

class ObjectTemplate
{
public:
    static constexpr NameHash kBlueprintCategory = 0x08A84412;

    virtual ~ObjectTemplate() = default;
    ObjectTemplate &operator=(const ObjectTemplate &) = delete;

    virtual void Load(Stream &stream) = 0;
    virtual void Write(Stream &stream) const = 0;

    virtual NameHash GetBlueprintCategory() const { return kBlueprintCategory; }
    /// How many words an object of it is told.
    virtual u32 GetSwitchCount() const { return 1; }

    // What blocks ways: itself, whether it does so without asking its container, and links that hang on its model.
    virtual bool BlocksWaypoints() const { return false; }
    virtual bool BlocksWaypointsDirectly() const { return false; }
    virtual bool CollectsWaypointLinks() const { return false; }

    /// Null when it has none.
    const Blueprint *FindObjectBlueprint() const;

    WorldObjectType mType = WorldObjectType::None;
    u32 mId = 0;
    NameHash mBlueprintName = 0;
    u16 mUseCount = 0;
    u16 mVersion = 0;

protected:
    ObjectTemplate() = default;

    void ReadHeader(Stream &stream);
    void WriteHeader(Stream &stream) const;
};

/// The store takes it over. False: it has this version or a newer one already, and the template has been deleted.
/// Objects may still use an older one; it goes when the world does.
bool AddObjectTemplate(ObjectTemplate *objectTemplate);
/// Null when there is none.
ObjectTemplate *FindTypedRecordById(u32 id);

/// A "CONA" chunk.
void WriteObjectTemplate(const ObjectTemplate &objectTemplate, Stream &file);

// Null when there is no such template, or it has no such side. outer: the object or state that holds it, or null.

[[nodiscard]] WorldObject *CreateWorldObject(u32 templateId, ContainerRecord &record, WorldObject *outer);
/// Only members that keep existing while they are off: compounds, values and volumes.
[[nodiscard]] WorldObject *CreateCompoundMember(u32 templateId, ContainerRecord &record, WorldObject *outer);
[[nodiscard]] ObjectState *CreateObjectState(u32 templateId, ObjectStateOwner &owner, ObjectState *outer);
}
