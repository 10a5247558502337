#pragma once

// Client halves of logic entities. They hear what their entity does and show it; those of triggers have event links of
// their own, which fire on their machine.

#include "core/containers/dynamic_array.h"
#include "entity/core/base_entity.h"
#include "entity/core/client_object.h"
#include "physics/collision/volume_shapes.h"

namespace Kovra
{
class LogicClient : public ClientObject
{
public:
    LogicClient(u16 classId, EntityId id) : ClientObject(classId, id) {}

    bool HandleMessage(const EntityMessage &message) override;
    /// The entity's level record, as far as it is that of any trigger.
    void Read(Stream &stream) override;

protected:
    // Only while active.
    virtual void OnTriggered() {}
    virtual void OnUntriggered() {}

    virtual void OnDestroyed() { MarkForDestroy(); }
    /// What the level record says of the entity itself.
    virtual void TakeEntityRecord(const BaseEntity &) {}
};

/// Updated each frame, unless its class leaves the list.
class TriggerClient : public LogicClient
{
public:
    TriggerClient(u16 classId, EntityId id);

    bool HandleMessage(const EntityMessage &message) override;
    void OnActivated() override;
    void OnDeactivated() override;

protected:
    void OnTriggered() override;
    void OnUntriggered() override;
    void OnDestroyed() override;
    void TakeEntityRecord(const BaseEntity &entity) override;

    /// What TriggerBase::WriteClientState has written.
    virtual void ReadCreationData(Stream &stream);
    /// Whether events fire here too, or only where the entity is.
    virtual bool FiresEvents() const { return false; }

private:
    void FireClientEvent(u16 event);

    DynamicArray<EventLinkRef> mLinks;
};

/// Can watch its volume itself: mTriggerFlags are those of VolumeTriggerBase, and with HasClient it does.
class VolumeTriggerClient : public TriggerClient
{
public:
    VolumeTriggerClient(u16 classId, EntityId id) : TriggerClient(classId, id) {}

    void Update() override;
    virtual bool ContainsPoint(const Vector3 &point) const { return mVolume.ContainsPoint(point); }

    VolumeShapeSet mVolume;
    EntityId mFilter = kNoEntity;
    u32 mTriggerFlags = 0;
    f32 mHoldTime = -1; // seconds; negative: no limit

protected:
    void OnUntriggered() override;
    void ReadCreationData(Stream &stream) override;

    virtual bool IsOccupied() const { return false; }
    virtual bool ShouldTrigger();
    virtual bool ShouldUntrigger();

private:
    /// Whether somebody is inside, or nobody, as the trigger wants it.
    bool IsWanted() const;

    f32 mUntriggerTime = 1e30f; // clock
};
}
