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

/// Where an object stands in the lists. Kept by entity_lists.cpp and entity_list.cpp.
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
/// Others hold ids across frames, never pointers. Only MarkForDestroy ends an object. Posting a message or firing an
/// event delivers at once and may disable, rewire or mark the caller: change your own state first, call out last, and
/// test IsEntityLive afterwards.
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
    /// Its first state was applied: what is read while a level loads waits for that.
    bool HasStarted() const { return mStateApplied; }
    /// What the object's own state and that from outside come to.
    u8 GetEffectiveState() const { return u8((mOwnState & (mOuterState | ~Enabled)) | (mOuterState & Frozen)); }

    /// The object goes at the end of this frame's entity update. Until then nobody finds it any more.
    virtual void MarkForDestroy();

    void SetEntityEnabled(bool enabled);
    /// An object that isn't freezable can only be unfrozen.
    void SetEntityFrozen(bool frozen);
    // What a group that the object belongs to allows and forces.
    void SetOuterEnabled(bool enabled) { SetOuterState(Enabled, enabled); }
    void SetOuterFrozen(bool frozen) { SetOuterState(Frozen, frozen); }

    /// Runs once, before any object of the same batch is deleted: undo links to other objects here.
    virtual void Shutdown() {}
    /// After Read, or after the creator has filled the object: applies the first state.
    virtual void ReapplyState() {}
    /// True: handled. What a class doesn't know it passes to its base. Never releases the message.
    virtual bool HandleMessage(const EntityMessage &message);
    /// Once a frame while active and among those to update.
    virtual void Update() {}
    /// For Update: nothing is left to do until a message comes, or until somebody who changes the object wakes it.
    void Rest();
    void Wake();
    bool IsResting() const { return mIsResting; }
    /// Whether a saved record may be read over the object.
    virtual bool AcceptsReinstantiation() const { return false; }
    virtual bool IsKindOf(u16 classId) const { return classId == mClassId; }
    /// For behaviour trees and flow graphs. False: no such property. `query` says more about what is asked.
    virtual bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query = nullptr);
    /// False: no such property, or a value of another kind.
    virtual bool SetProperty(NameHash key, const TypedValue &value);
    /// False: the object is nowhere.
    virtual bool GetPosition(Vector3 &) const { return false; }
    /// Takes the class's tuning values.
    virtual void ApplyBlueprint(const Blueprint &) {}

    virtual void Activate() {}
    virtual void Deactivate() {}
    // After Activate and before Deactivate, but not for the first state.
    virtual void OnActivated() {}
    virtual void OnDeactivated() {}

    /// Take counts with ReadStreamCount. A stream that has failed at the end refuses the object. May run on an object
    /// that was in use before.
    virtual void Read(Stream &) {}
    virtual void Write(Stream &) const {}

    /// Client objects only, when the level begins or when they are made later.
    virtual void OnLevelStarted() {}

    NameHash mBlueprintName = 0;
    NameHash mBlueprintCategory = 0;
    EntityPlaces mPlaces;

protected:
    /// The first state, whatever it is.
    virtual void ApplyInitialState(u8 state);
    virtual void OnStateChanged(u8 before, u8 now);
    /// Puts it among those to update, or takes it out; either ends its rest.
    virtual void SetUpdated(bool /*isUpdated*/) {}

    /// For whoever changes the state bytes: call it afterwards with GetEffectiveState from before.
    void ReportState(u8 before);

    u16 mClassId;
    u8 mOwnState = Enabled;
    u8 mOuterState = Enabled; // Enabled: allowed; Frozen: forced
    bool mStateApplied = false;
    bool mFreezable = true;
    bool mIsResting = false;

private:
    void SetOuterState(StateBits bit, bool on);

    bool mMarkedForDestroy = false;
    EntityId mId;
};

/// Active, not marked for destruction, and the world isn't being torn down.
bool IsEntityLive(const EntityObject &object);

/// Null when it has none.
const Blueprint *FindObjectBlueprint(const EntityObject &object);
void ApplyObjectBlueprint(EntityObject &object);
}
