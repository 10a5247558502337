#pragma once

// Which machines play this game, and which players each of them holds. A game on this machine alone is one of a single
// machine that is the host. Slot 0 is always this machine. Ids of players and machines start at 1000.

#include "core/types.h"

namespace Kovra
{
struct EntityMessage;
using EntityMessageHandler = bool (*)(const EntityMessage &message);

inline constexpr EntityId kHostId = 1000;
inline constexpr EntityId kFirstPlayer = 1000;
inline constexpr i32 kNoMachine = -1;

struct MachineRecord
{
    u32 mPlayerCapacity = 0;
    u32 mPlayerCount = 0;
    EntityId mPlayers[4] = {};
};

/// How a game begins.
struct GameSetup
{
    /// Takes messages to the game's rules. Only the host has one, and only with one do entities live here.
    EntityMessageHandler mHostHandler = nullptr;
    /// Takes messages to this machine's services. Without one there are no client halves here.
    EntityMessageHandler mClientHandler = nullptr;
    bool mIsNetworked = false;
    bool mIsHost = true;
    u32 mLocalPlayerCount = 1; // at most 4; 0 for a host that only serves others
    u32 mPlayerCapacity = 1;
    u32 mMachineSlots = 1;
};

/// Ends the game before it, if there is one. False without memory.
bool StartNetworkGame(const GameSetup &setup);
/// Messages can't be made any more. Who still holds one may release it.
void ResetMessageRouting();
bool IsMessageRoutingSetUp();

bool IsNetworkGame();
bool IsHost();
// Null outside a game, and where the machine has none.
EntityMessageHandler GetHostMessageHandler();
EntityMessageHandler GetClientMessageHandler();
inline bool RunsEntities()
{
    return GetHostMessageHandler() != nullptr;
}
inline bool KeepsClientObjects()
{
    return GetClientMessageHandler() != nullptr;
}

/// kNoEntity until the host has given one.
EntityId GetLocalMachineId();
/// The host's answer to a machine that has joined.
void SetLocalMachineId(EntityId id);
EntityId AllocateLocalPlayerId();
/// Before the players of a level are made.
void ResetLocalIdCounter();

/// kNoMachine when all are taken.
[[nodiscard]] i32 AddMachine(u32 playerCapacity);
/// Host only. False when the machine or the game is full.
bool AddPlayerToMachine(EntityId player, i32 slot);
/// Its players leave the game with it. Slot 0, this machine, stays.
void RemoveMachine(i32 slot);
/// Host only: the id of the next player who joins. Low ids take fewer bits on the wire, so they are given out again,
/// though not before everybody has forgotten who had them.
EntityId AllotPlayerId();
/// Host only; kNoMachine when no machine holds the player.
i32 FindMachineOfPlayer(EntityId player);

/// The machines of the game, this one first.
Span<const i32> GetMachineSlots();
/// Of one of these slots.
const MachineRecord &GetMachine(i32 slot);
bool HoldsPlayer(const MachineRecord &machine, EntityId player);
Span<const EntityId> GetPlayers();
u32 GetPlayerCapacity();
}
