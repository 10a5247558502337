#pragma once

// Client halves of logic entities. They are notified of their entity's events and show them. Those of triggers have
// their own event links, which fire on their machine only.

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
    /// Reads the part of the entity's level record that all triggers share.
    void Read(Stream &stream) override;

protected:
    // Called only while active.
    virtual void OnTriggered() {}
    virtual void OnUntriggered() {}

    virtual void OnDestroyed() { MarkForDestroy(); }
    /// Takes values from the entity that the level record describes.
    virtual void TakeEntityRecord(const BaseEntity &) {}
};

/// Updated each frame, unless the derived class leaves the update list.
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

    /// Reads the data written by TriggerBase::WriteClientState.
    virtual void ReadCreationData(Stream &stream);
    /// Whether events also fire on this machine, or only on the host.
    virtual bool FiresEvents() const { return false; }

private:
    void FireClientEvent(u16 event);

    DynamicArray<EventLinkRef> mLinks;
};

/// Can watch the volume on its own machine. mTriggerFlags are those of VolumeTriggerBase; HasClient turns this on.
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
    /// Whether the volume is occupied, or empty if the trigger is inverted.
    bool IsWanted() const;

    f32 mUntriggerTime = 1e30f; // game clock
};
}
