#pragma once

#include "core/types.h"

namespace Kovra
{
class EntityObject;
class Stream;
class TypedValue;
struct Blueprint;
struct EntityMessage;
struct Vector3;

enum class DestroyStep : u8
{
    None,
    Queued,
    ShutDown,
};

/// An object's indices in the lists. Maintained by entity_lists.cpp and entity_list.cpp.
struct EntityPlaces
{
    static constexpr u32 kNone = ~0u;

    u32 mIndices[4] = {kNone, kNone, kNone, kNone};
    EntityObject *mNextWithId = nullptr;
    EntityObject *mNextToDestroy = nullptr;
    DestroyStep mDestroyStep = DestroyStep::None;
};

/// Root of everything that has an entity id: entities and their client halves, player objects. Main thread.
///
/// Others hold ids across frames, never pointers. Objects are only destroyed through MarkForDestroy. Posting a message
/// or firing an event delivers at once and may disable, rewire or mark the caller: change your own state first, call
/// out last, and test IsEntityLive afterwards.
class EntityObject
{
public:
    /// The bits of a state. An object is active when only the first one is set.
    enum StateBits : u8
    {
        Enabled = 1,
        Frozen = 2,
    };

    EntityObject(u16 classId, EntityId id) : mClassId(classId), mId(id) {}
    virtual ~EntityObject();
    EntityObject(const EntityObject &) = delete;
    EntityObject &operator=(const EntityObject &) = delete;

    EntityId GetId() const { return mId; }
    u16 GetClassId() const { return mClassId; }
    bool IsMarkedForDestroy() const { return mMarkedForDestroy; }
    bool IsActive() const { return mOwnState == Enabled && mOuterState == Enabled; }
    bool IsFrozen() const { return (GetEffectiveState() & Frozen) != 0; }
    bool IsFreezable() const { return mFreezable; }
    /// Whether the first state was applied. Entities read while a level loads wait for that.
    bool HasStarted() const { return mStateApplied; }
    /// Combines the object's own state with the one imposed by its group.
    u8 GetEffectiveState() const { return u8((mOwnState & (mOuterState | ~Enabled)) | (mOuterState & Frozen)); }

    /// The object is deleted at the end of this frame's entity update. Until then it can no longer be found.
    virtual void MarkForDestroy();

    void SetEntityEnabled(bool enabled);
    /// An object that isn't freezable can only be unfrozen.
    void SetEntityFrozen(bool frozen);
    // Set by a group that the object belongs to: whether it may be enabled, and whether it is forced to freeze.
    void SetOuterEnabled(bool enabled) { SetOuterState(Enabled, enabled); }
    void SetOuterFrozen(bool frozen) { SetOuterState(Frozen, frozen); }

    /// Called once, before any object of the same batch is deleted. Undo links to other objects here.
    virtual void Shutdown() {}
    /// Applies the first state. Called after Read, or after the creator has filled in the object.
    virtual void ReapplyState() {}
    /// Returns true if the message was handled. Classes pass unknown messages to their base. Never releases the
    /// message.
    virtual bool HandleMessage(const EntityMessage &message);
    /// Called once a frame while the object is active and on the update list.
    virtual void Update() {}
    /// Update calls Rest when nothing is left to do. Updates resume with the next message, or when code that changes
    /// the object calls Wake.
    void Rest();
    void Wake();
    bool IsResting() const { return mIsResting; }
    /// Whether an existing object may be reloaded from a record with its id.
    virtual bool AcceptsReinstantiation() const { return false; }
    virtual bool IsKindOf(u16 classId) const { return classId == mClassId; }
    /// For behaviour trees and flow graphs. Returns false if there is no such property. `query` holds details of the
    /// request.
    virtual bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query = nullptr);
    /// Returns false if there is no such property or the value has another type.
    virtual bool SetProperty(NameHash key, const TypedValue &value);
    /// Returns false if the object has no position.
    virtual bool GetPosition(Vector3 &) const { return false; }
    /// Takes the class's tuning values.
    virtual void ApplyBlueprint(const Blueprint &) {}

    virtual void Activate() {}
    virtual void Deactivate() {}
    // Called after Activate and before Deactivate, but not for the first state.
    virtual void OnActivated() {}
    virtual void OnDeactivated() {}

    /// Read counts with ReadStreamCount. If the stream has failed at the end, the object is rejected. May be called on
    /// an object that is already in use.
    virtual void Read(Stream &) {}
    virtual void Write(Stream &) const {}

    /// Called only for client objects, when the level begins or when they are created later.
    virtual void OnLevelStarted() {}

    NameHash mBlueprintName = 0;
    NameHash mBlueprintCategory = 0;
    EntityPlaces mPlaces;

protected:
    /// Called for the first state, whatever it is.
    virtual void ApplyInitialState(u8 state);
    virtual void OnStateChanged(u8 before, u8 now);
    /// Adds the object to the update list or removes it. Either ends its rest.
    virtual void SetUpdated(bool /*isUpdated*/) {}

    /// Call after changing the state bytes, with the GetEffectiveState from before.
    void ReportState(u8 before);

    u16 mClassId;
    u8 mOwnState = Enabled;
    u8 mOuterState = Enabled; // set by the group. Enabled: allowed; Frozen: forced
    bool mStateApplied = false;
    bool mFreezable = true;
    bool mIsResting = false;

private:
    void SetOuterState(StateBits bit, bool on);

    bool mMarkedForDestroy = false;
    EntityId mId;
};

/// Whether the object is active and not marked for destruction. False while the world is being torn down.
bool IsEntityLive(const EntityObject &object);

/// Returns null if the object has no blueprint.
const Blueprint *FindObjectBlueprint(const EntityObject &object);
void ApplyObjectBlueprint(EntityObject &object);
}
