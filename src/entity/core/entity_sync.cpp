#include "entity/core/entity_sync.h"

#include "core/containers/dynamic_array.h"
#include "core/maths/random.h"
#include "core/time/frame_timer.h"
#include "entity/core/base_entity.h"
#include "entity/core/client_object.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"

namespace Kovra
{
namespace
{
constexpr u32 kSlot = 2;                 // of EntityPlaces
constexpr u32 kFirstPeriodicDelay = 100; // milliseconds, and up to so many more:
constexpr u32 kSpreadOfPeriodicDelay = 4900;
constexpr u32 kPeriod = 5000;
constexpr f32 kSweepTime = 0.1f; // seconds that one sweep through the table takes

EntityRow sTable;
u32 sCursor; // how much of the table this sweep has still to visit, from the end down
u32 sBudget; // entries to visit each frame, 0: not known
bool sIsWalking;
}

static u32 GetChangeCount()
{
    return IsNetworkGame() ? 5 : 1;
}

static void SetSyncEntry(BaseEntity &entity, SyncMode mode, u32 count)
{
    if (!IsInSyncTable(entity) && !sTable.Add(entity, kSlot))
    {
        return;
    }
    entity.mSync = {mode, count};
}

void AddToSyncTable(BaseEntity &entity, bool everyPass)
{
    everyPass ? SetSyncEntry(entity, SyncMode::EveryPass, 0)
              : SetSyncEntry(entity, SyncMode::CountDown, GetChangeCount());
}

void MarkSyncEntryChanged(BaseEntity &entity)
{
    if (entity.mSync.mIsPaused)
    {
        return; // it sends its state when it comes back
    }
    if (!IsInSyncTable(entity) || entity.mSync.mMode != SyncMode::EveryPass)
    {
        SetSyncEntry(entity, SyncMode::CountDown, GetChangeCount());
    }
}

void PauseSync(BaseEntity &entity)
{
    const bool isPaused = entity.mSync.mIsPaused;
    entity.mSync.mIsPaused = RemoveFromSyncTable(entity) || isPaused;
}

void ResumeSync(BaseEntity &entity)
{
    if (entity.mSync.mIsPaused)
    {
        AddToSyncTable(entity, entity.mSync.mMode == SyncMode::EveryPass);
    }
}

bool RemoveFromSyncTable(BaseEntity &entity)
{
    entity.mSync.mIsPaused = false;
    if (!IsInSyncTable(entity))
    {
        return false;
    }
    sTable.Remove(entity, kSlot);
    if (!sIsWalking)
    {
        sTable.Tidy(kSlot, &sCursor);
    }
    return true;
}

bool IsInSyncTable(const BaseEntity &entity)
{
    return entity.mPlaces.mIndices[kSlot] != EntityPlaces::kNone;
}

u32 GetSyncTableCount()
{
    return sTable.mObjects.GetCount() - sTable.mHoles;
}

/// Returns true if the entity has to send its state now.
static bool IsDue(BaseEntity &entity)
{
    BaseEntity::SyncEntry &entry = entity.mSync;
    const u32 now = gFrameTimer.mMilliseconds;
    switch (entry.mMode)
    {
    case SyncMode::EveryPass:
        return true;
    case SyncMode::CountDown:
        if (--entry.mCount != 0)
        {
            return true;
        }
        if (IsNetworkGame())
        {
            const u32 spread = StepRandom(GetThreadRandom()) % (kSpreadOfPeriodicDelay + 1);
            entry = {SyncMode::Periodic, now + kFirstPeriodicDelay + spread};
        }
        else
        {
            RemoveFromSyncTable(entity);
        }
        return true;
    case SyncMode::Periodic:
        if (static_cast<i32>(now - entry.mCount) < 0)
        {
            return false;
        }
        entry.mCount += kPeriod;
        return true;
    }
    return false;
}

/// Entities that are added meanwhile have to wait for the next sweep.
static void SweepSyncTable(u32 budget)
{
    sIsWalking = true;
    while (budget != 0 && sCursor != 0)
    {
        auto *entity = static_cast<BaseEntity *>(sTable.mObjects[--sCursor]);
        if (!entity)
        {
            continue;
        }
        --budget;
        if (IsEntityLive(*entity) && entity->HasStarted() && IsDue(*entity))
        {
            entity->SendState();
        }
    }
    sIsWalking = false;
    sTable.Tidy(kSlot, &sCursor);
}

void UpdateEntitySync(bool full)
{
    if (full)
    {
        sCursor = sTable.mObjects.GetCount();
        SweepSyncTable(~0u);
        sCursor = sTable.mObjects.GetCount();
        sBudget = 0;
    }
    else
    {
        if (sBudget == 0)
        {
            const f32 frameRate = gFrameTimer.mFrameRate > 1 ? gFrameTimer.mFrameRate : 1;
            sBudget = static_cast<u32>(static_cast<f32>(GetSyncTableCount()) / (frameRate * kSweepTime) + 0.5f);
        }
        SweepSyncTable(sBudget);
    }
}

/// His machine has made a client half from the level's data, which knows nothing of what has happened since.
static void TellWhetherActive(const BaseEntity &entity, EntityId player)
{
    const MessageId id = entity.IsActive() ? MessageId::Activate : MessageId::Deactivate;
    EntityMessage *message = entity.MirrorsStateToClient() && !entity.HasClientClass()
                                 ? CreateEntityMessage(id, 0, entity.GetClassId())
                                 : nullptr;
    if (message)
    {
        message->mAddress = ToClientObjects;
        message->mSecondId = entity.GetId();
        message->mReliable = true;
        SendMessageToPlayerMachine(message, player);
    }
}

static void ReplicateEntityTo(BaseEntity &entity, EntityId player, bool isElsewhere)
{
    if (isElsewhere)
    {
        TellWhetherActive(entity, player);
    }
    if (!entity.IsActive() && !entity.IsToldWhenInactive())
    {
        return;
    }
    if (entity.HasClientClass())
    {
        entity.ReplicateState(player, true);
    }
    else if (entity.MirrorsStateToClient() && (IsInSyncTable(entity) || entity.WasSynced()))
    {
        ForwardMessagesToPlayer forward(player);
        entity.SendState();
    }
}

void ReplicateLiveEntities(EntityId player)
{
    const bool isElsewhere = FindMachineOfPlayer(player) > 0;
    for (BaseEntity *entity : WalkEntities())
    {
        ReplicateEntityTo(*entity, player, isElsewhere);
    }
}

void ReplicateEntity(EntityId id, EntityId player)
{
    if (BaseEntity *entity = FindEntity(id))
    {
        ReplicateEntityTo(*entity, player, FindMachineOfPlayer(player) > 0);
    }
}

bool CollectEntityIds(DynamicArray<EntityId> &ids)
{
    for (const BaseEntity *entity : WalkEntities())
    {
        if (!ids.GrowAndAppend(entity->GetId()))
        {
            return false;
        }
    }
    return true;
}
}
