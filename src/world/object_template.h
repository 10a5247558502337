#pragma once

// Templates of world objects. A template belongs to the load sets that contain it; objects keep a pointer to it, and
// are deleted before those are unloaded.

#include "world/state_words.h"

namespace Kovra
{
class ContainerRecord;
class ObjectState;
class ObjectStateOwner;
class RecordFields;
class Stream;
class WorldObject;
struct Blueprint;

/// Data files hold these numbers.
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

    void Load(Stream &stream);
    void Write(Stream &stream) const;

    virtual NameHash GetBlueprintCategory() const { return kBlueprintCategory; }
    /// Returns the number of state words of its objects.
    virtual u32 GetSwitchCount() const { return 1; }

    // What blocks the AI's paths: the object itself, whether it does so without asking its container, and links on its
    // model.
    virtual bool BlocksWaypoints() const { return false; }
    virtual bool BlocksWaypointsDirectly() const { return false; }
    virtual bool CollectsWaypointLinks() const { return false; }

    /// Returns null if it has none.
    const Blueprint *FindObjectBlueprint() const;

    WorldObjectType mType = WorldObjectType::None;
    u32 mId = 0;
    NameHash mBlueprintName = 0;
    u16 mUseCount = 0;
    u16 mVersion = 0;

protected:
    ObjectTemplate() = default;

    /// Reads or writes all fields. Reads older versions, too.
    virtual void TransferFields(RecordFields &fields) const = 0;
    void TransferHeader(RecordFields &fields) const;
};

/// Takes ownership. Returns false and deletes the template if there already is this version or a newer one. An older
/// one stays for its objects until the world is unloaded.
bool AddObjectTemplate(ObjectTemplate *objectTemplate);
/// Returns null if there is none.
ObjectTemplate *FindTypedRecordById(u32 id);

/// Writes a "CONA" chunk.
void WriteObjectTemplate(const ObjectTemplate &objectTemplate, Stream &file);

// These return null if there is no such template, or if it has no such side. outer: the object or state that holds the
// new one, or null.

[[nodiscard]] WorldObject *CreateWorldObject(u32 templateId, ContainerRecord &record, WorldObject *outer);
/// Creates only members that exist even while they are off: compounds, values and volumes.
[[nodiscard]] WorldObject *CreateCompoundMember(u32 templateId, ContainerRecord &record, WorldObject *outer);
[[nodiscard]] ObjectState *CreateObjectState(u32 templateId, ObjectStateOwner &owner, ObjectState *outer);
}
