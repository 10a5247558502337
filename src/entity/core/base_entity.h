#pragma once

#include "entity/core/entity_object.h"
#include "entity/core/entity_sync.h"

namespace Kovra
{
inline constexpr u16 kNoLinkSet = 0xFFFF;

/// Which link set an event of an entity fires.
struct EventLinkRef
{
    u16 mEvent = 0;
    u16 mLinkSet = kNoLinkSet;
};

/// The half of an entity that holds its logic. It exists where the game is owned: on the host, and so always in single
/// player. A new one is updated every frame and sends its state at every network tick; classes that need neither say so
/// in their constructor (SetUpdateListExcluded, RemoveFromSyncTable).
class BaseEntity : public EntityObject
{
public:
    /// kNoEntity: a new id.
    BaseEntity(u16 classId, EntityId id);
    ~BaseEntity() override;

    /// False without memory; the links are then as before.
    bool SetEventLinks(Span<const EventLinkRef> links);
    Span<const EventLinkRef> GetEventLinks() const { return {mLinks, mLinkCount}; }

    /// An excluded entity is never updated.
    void SetUpdateListExcluded(bool excluded);

    void ReapplyState() override;
    bool HandleMessage(const EntityMessage &message) override;
    void Activate() override;
    void Deactivate() override;
    void OnActivated() override;
    void OnDeactivated() override;
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;

    /// Whether becoming active and inactive shows in the client half.
    virtual bool MirrorsStateToClient() const { return true; }
    /// Whether checkpoints hold the entity.
    virtual bool IsSaved() const { return false; }
    virtual bool SavesWithoutClient() const { return mLacksClient; }
    /// Whether its class makes client halves from MessageId::CreateClient.
    virtual bool HasClientClass() const;
    /// Whether who joins gets that message for an inactive one, too.
    virtual bool IsToldWhenInactive() const { return false; }
    /// Sends that message: to every machine for kNoEntity, else only to that of the player.
    virtual void ReplicateState(EntityId /*player*/, bool /*reliable*/) {}
    /// Sends the state that the client halves show, MessageId::ClassState.
    virtual void SendState() {}

    EntityId mParent = kNoEntity; // its links fire after the entity's own
    bool mLacksClient = false;    // its level record makes no client half

    /// Kept by entity_sync.cpp.
    struct SyncEntry
    {
        SyncMode mMode{};
        u32 mCount = 0;
        bool mIsPaused = false;
    };
    SyncEntry mSync;

    /// Has left the table of those that send their state only because it is inactive.
    bool WasSynced() const { return mSync.mIsPaused; }

protected:
    void SetUpdated(bool isUpdated) override { SetUpdateListExcluded(!isUpdated); }
    /// Fires the links of an event, then those of the parents.
    void FireEvent(u16 event);

private:
    void ReadLinks(Stream &stream, bool keepLinkSets);

    EventLinkRef *mLinks = nullptr;
    u32 mLinkCount = 0;

    bool mWasUpdated = false; // an inactive entity goes back among those to update
};

inline constexpr EntityId kLastEntityId = 0xFFFFFF; // messages have 24 bits for one

EntityId AllocateEntityId();
/// For ids that came with data: run-time ids go on behind them.
void KeepEntityIdsAbove(EntityId id);
/// At start-up and before each level.
void ResetEntityIdState();

/// For entities with client halves: those go too.
void DestroyEntityAndNotify(BaseEntity &entity);
}
