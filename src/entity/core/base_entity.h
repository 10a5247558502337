#pragma once

#include "core/containers/dynamic_array.h"
#include "entity/core/entity_object.h"
#include "entity/core/entity_sync.h"

namespace Kovra
{
class RecordFields;
inline constexpr u16 kNoLinkSet = 0xFFFF;

/// Which link set an event of an entity fires.
struct EventLinkRef
{
    u16 mEvent = 0;
    u16 mLinkSet = kNoLinkSet;
};

/// The half of an entity that holds its logic. It exists only on the host, and so always in single player. A new entity
/// is updated every frame and sends its state at every network tick; classes that need neither say so in their
/// constructor (SetUpdateListExcluded, RemoveFromSyncTable).
class BaseEntity : public EntityObject
{
public:
    /// kNoEntity allocates a new id.
    BaseEntity(u16 classId, EntityId id);
    ~BaseEntity() override;

    /// Returns false, and keeps the old links, if out of memory.
    bool SetEventLinks(Span<const EventLinkRef> links);
    Span<const EventLinkRef> GetEventLinks() const { return mLinks; }

    /// Excluded entities are never updated.
    void SetUpdateListExcluded(bool excluded);

    void ReapplyState() override;
    bool HandleMessage(const EntityMessage &message) override;
    void Activate() override;
    void Deactivate() override;
    void OnActivated() override;
    void OnDeactivated() override;
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;
    /// Reads or writes the record.
    virtual void TransferFields(RecordFields &fields) const;

    /// Whether the client half is activated and deactivated along with the entity.
    virtual bool MirrorsStateToClient() const { return true; }
    /// Whether checkpoints save the entity.
    virtual bool IsSaved() const { return false; }
    virtual bool SavesWithoutClient() const { return mLacksClient; }
    /// Whether its class makes client halves from MessageId::CreateClient.
    virtual bool HasClientClass() const;
    /// Whether its client halves exist even while the entity is inactive.
    virtual bool IsToldWhenInactive() const { return false; }
    /// Sends MessageId::CreateClient to the player's machine, or to all machines for kNoEntity.
    virtual void ReplicateState(EntityId /*player*/, bool /*reliable*/) {}
    /// Sends the state that the client halves show, MessageId::ClassState.
    virtual void SendState() {}

    EntityId mParent = kNoEntity; // its event links fire after the entity's own
    bool mLacksClient = false;    // its level record creates no client half

    /// Maintained by entity_sync.cpp.
    struct SyncEntry
    {
        SyncMode mMode{};
        u32 mCount = 0;
        bool mIsPaused = false;
    };
    SyncEntry mSync;

    /// Whether the entity left the sync table only because it became inactive.
    bool WasSynced() const { return mSync.mIsPaused; }

protected:
    void SetUpdated(bool isUpdated) override { SetUpdateListExcluded(!isUpdated); }
    /// Fires the links of an event, then those of the parents.
    void FireEvent(u16 event);

private:
    DynamicArray<EventLinkRef> mLinks;
    bool mWasUpdated = false; // was updated before it became inactive
};

inline constexpr EntityId kLastEntityId = 0xFFFFFF; // messages have 24 bits for an id

EntityId AllocateEntityId();
/// Makes AllocateEntityId go on after an id that came with data.
void KeepEntityIdsAbove(EntityId id);
/// Called at start-up and before each level.
void ResetEntityIdState();

/// Destroys the entity and, on all machines, its client halves.
void DestroyEntityAndNotify(BaseEntity &entity);
}
