#include "entity/core/machine_table.h"

#include "core/console/print.h"
#include "core/containers/dynamic_array.h"
#include "core/containers/resize_array.h"
#include "core/memory/index_pool.h"
#include "core/time/frame_timer.h"
#include "entity/core/friend_place.h"
#include "entity/messages/message_router.h"

namespace Kovra
{
namespace
{
constexpr u32 kMostPlayersOfMachine = 4;

struct FreedId
{
    EntityId mId;
    u32 mTime; // when, milliseconds
};
constexpr EntityId kLastShortId = 1031;
constexpr u32 kTimeToForget = 30000; // milliseconds

struct MachineTable
{
    explicit MachineTable(u32 slots) : mFreeSlots(slots) {}

    GameSetup mSetup;
    EntityId mLocalId = kNoEntity;
    EntityId mNextLocalId = kNoEntity;
    IndexStack mFreeSlots;                 // its taken numbers are the machines of the game
    DynamicArray<MachineRecord> mMachines; // by slot
    DynamicArray<EntityId> mPlayers;
    EntityId mNextNetworkId = kNoEntity;
    DynamicArray<FreedId> mFreedIds; // the oldest first
};

MachineTable *sTable;
}

bool StartNetworkGame(const GameSetup &setup)
{
    ResetMessageRouting();
    const u32 localPlayers = setup.mLocalPlayerCount;
    const u32 capacity = setup.mPlayerCapacity > localPlayers ? setup.mPlayerCapacity : localPlayers;
    u32 slots = 1;
    if (setup.mIsNetworked)
    {
        // A host without players of its own doesn't count as one of the machines.
        slots = (setup.mMachineSlots ? setup.mMachineSlots : 1) + (localPlayers == 0 ? 1 : 0);
    }
    auto *table = new (std::nothrow) MachineTable(slots);
    if (!table || table->mFreeSlots.GetSize() != slots || !ResizeArray(table->mMachines, slots) ||
        !table->mPlayers.ReserveArray(capacity))
    {
        delete table;
        return false;
    }
    sTable = table;
    table->mSetup = setup;
    OpenMessagePool();
    if (setup.mIsHost)
    {
        SetLocalMachineId(kHostId);
        table->mNextNetworkId = kHostId + (localPlayers ? localPlayers : 1);
    }
    const i32 slot = AddMachine(localPlayers);
    for (u32 i = 0; setup.mIsHost && i < localPlayers; ++i)
    {
        AddPlayerToMachine(table->mLocalId + i, slot);
    }
    if (setup.mIsNetworked && gMessageHooks.mStartNetwork)
    {
        gMessageHooks.mStartNetwork(setup);
    }
    return true;
}

void ResetMessageRouting()
{
    if (sTable)
    {
        if (sTable->mSetup.mIsNetworked && gMessageHooks.mStopNetwork)
        {
            gMessageHooks.mStopNetwork();
        }
        CloseMessagePool();
        delete sTable;
        sTable = nullptr;
    }
}

bool IsMessageRoutingSetUp()
{
    return sTable != nullptr;
}

bool IsNetworkGame()
{
    return sTable && sTable->mSetup.mIsNetworked;
}

bool IsHost()
{
    return sTable && sTable->mSetup.mIsHost;
}

EntityMessageHandler GetHostMessageHandler()
{
    return sTable ? sTable->mSetup.mHostHandler : nullptr;
}

EntityMessageHandler GetClientMessageHandler()
{
    return sTable ? sTable->mSetup.mClientHandler : nullptr;
}

EntityId GetLocalMachineId()
{
    return sTable ? sTable->mLocalId : kNoEntity;
}

void SetLocalMachineId(EntityId id)
{
    if (sTable)
    {
        sTable->mLocalId = id;
        sTable->mNextLocalId = id;
    }
}

EntityId AllocateLocalPlayerId()
{
    return sTable && sTable->mLocalId != kNoEntity ? sTable->mNextLocalId++ : kNoEntity;
}

void ResetLocalIdCounter()
{
    SetLocalMachineId(GetLocalMachineId());
}

i32 AddMachine(u32 playerCapacity)
{
    const i32 slot = sTable ? sTable->mFreeSlots.Take() : kNoMachine;
    if (slot != kNoMachine)
    {
        sTable->mMachines[slot] = {playerCapacity < kMostPlayersOfMachine ? playerCapacity : kMostPlayersOfMachine};
    }
    return slot;
}

bool AddPlayerToMachine(EntityId player, i32 slot)
{
    if (!sTable || !sTable->mSetup.mHostHandler || !sTable->mFreeSlots.IsTaken(slot) ||
        sTable->mPlayers.GetCount() == sTable->mPlayers.GetCapacity())
    {
        return false;
    }
    MachineRecord &machine = sTable->mMachines[slot];
    const bool hasRoom = machine.mPlayerCount < machine.mPlayerCapacity;
    if (hasRoom)
    {
        machine.mPlayers[machine.mPlayerCount++] = player;
    }
    else
    {
        ConsolePrint(u" ERROR: cannot add player %d to machine: too many players (%d) ", player, machine.mPlayerCount);
    }
    if (player != kNoEntity)
    {
        sTable->mPlayers.AppendToArray(player);
    }
    return hasRoom;
}

static void FreeId(EntityId id)
{
    if (id <= kLastShortId)
    {
        sTable->mFreedIds.GrowAndAppend({id, gFrameTimer.mMilliseconds});
    }
}

void RemoveMachine(i32 slot)
{
    if (!sTable || slot == 0 || !sTable->mFreeSlots.IsTaken(slot))
    {
        return;
    }
    MachineRecord &machine = sTable->mMachines[slot];
    DynamicArray<EntityId> &players = sTable->mPlayers;
    for (u32 i = players.GetCount(); i-- != 0;)
    {
        if (HoldsPlayer(machine, players[i]))
        {
            FreeId(players[i]);
            players.RemoveArrayElements(i);
        }
    }
    machine = {};
    sTable->mFreeSlots.Release(slot);
}

/// Looks at the places of friends. If there are more players than places, they share them.
static bool IsPlaceFree(EntityId id)
{
    u32 taken = 0;
    for (const EntityId player : sTable->mPlayers)
    {
        taken |= 1u << GetFriendPlace(player);
    }
    constexpr u32 kAll = (1u << kMostFriends) - 1;
    return (taken & kAll) == kAll || !(taken >> GetFriendPlace(id) & 1);
}

EntityId AllotPlayerId()
{
    if (!sTable || sTable->mNextNetworkId == kNoEntity)
    {
        return kNoEntity;
    }
    DynamicArray<FreedId> &freed = sTable->mFreedIds;
    for (u32 i = 0; sTable->mNextNetworkId > kLastShortId && i < freed.GetCount(); ++i)
    {
        const EntityId id = freed[i].mId;
        if (gFrameTimer.mMilliseconds - freed[i].mTime >= kTimeToForget && IsPlaceFree(id))
        {
            freed.RemoveArrayElements(i);
            return id;
        }
    }
    while (!IsPlaceFree(sTable->mNextNetworkId))
    {
        FreeId(sTable->mNextNetworkId++);
    }
    return sTable->mNextNetworkId++;
}

i32 FindMachineOfPlayer(EntityId player)
{
    if (!RunsEntities())
    {
        return kNoMachine;
    }
    const Span<const i32> slots = GetMachineSlots();
    for (u32 i = slots.mCount; i-- != 0;)
    {
        if (HoldsPlayer(sTable->mMachines[slots[i]], player))
        {
            return slots[i];
        }
    }
    return sTable->mSetup.mLocalPlayerCount == 0 && player == sTable->mLocalId ? 0 : kNoMachine;
}

bool HoldsPlayer(const MachineRecord &machine, EntityId player)
{
    for (u32 i = 0; i < machine.mPlayerCount; ++i)
    {
        if (machine.mPlayers[i] == player)
        {
            return true;
        }
    }
    return false;
}

Span<const i32> GetMachineSlots()
{
    return sTable ? Span<const i32>(sTable->mFreeSlots.GetTaken(), sTable->mFreeSlots.GetCount()) : Span<const i32>();
}

const MachineRecord &GetMachine(i32 slot)
{
    return sTable->mMachines[slot];
}

Span<const EntityId> GetPlayers()
{
    return sTable ? Span<const EntityId>(sTable->mPlayers.GetData(), sTable->mPlayers.GetCount())
                  : Span<const EntityId>();
}

u32 GetPlayerNumber(EntityId player)
{
    u32 number = 0;
    for (const EntityId other : GetPlayers())
    {
        number += other < player;
    }
    return number;
}

u32 GetPlayerCapacity()
{
    return sTable ? sTable->mPlayers.GetCapacity() : 0;
}
}
