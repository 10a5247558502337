#pragma once

// Which machines play this game, and which players each of them holds. A local game has a single machine, which is the
// host. Slot 0 is always this machine. Ids of players and machines start at 1000.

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

/// Settings for starting a game.
struct GameSetup
{
    /// Receives messages to the game's rules. Set only on the host: entities exist only where it is set.
    EntityMessageHandler mHostHandler = nullptr;
    /// Receives messages to this machine's services. Client halves exist only where it is set.
    EntityMessageHandler mClientHandler = nullptr;
    bool mIsNetworked = false;
    bool mIsHost = true;
    u32 mLocalPlayerCount = 1; // at most 4; 0 for a dedicated server
    u32 mPlayerCapacity = 1;
    u32 mMachineSlots = 1;
};

/// Ends the current game, if there is one. Returns false if out of memory.
bool StartNetworkGame(const GameSetup &setup);
/// Ends the game. No messages can be created afterwards, but existing ones may still be released.
void ResetMessageRouting();
bool IsMessageRoutingSetUp();

bool IsNetworkGame();
bool IsHost();
// Return null outside a game, and if this machine has no such handler.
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

/// Returns kNoEntity until the host has assigned an id.
EntityId GetLocalMachineId();
/// Called when the host assigns an id to this machine.
void SetLocalMachineId(EntityId id);
EntityId AllocateLocalPlayerId();
/// Called before a level's players are created.
void ResetLocalIdCounter();

/// Returns kNoMachine if all slots are taken.
[[nodiscard]] i32 AddMachine(u32 playerCapacity);
/// Host only. Returns false if the machine or the game is full.
bool AddPlayerToMachine(EntityId player, i32 slot);
/// Removes the machine and its players from the game. Slot 0, this machine, stays.
void RemoveMachine(i32 slot);
/// Host only. Returns the id for the next player to join. Low ids take fewer bits on the wire, so they are reused, but
/// only after 30 seconds, when no machine still associates them with the previous player.
EntityId AllotPlayerId();
/// Host only. Returns kNoMachine if no machine holds the player.
i32 FindMachineOfPlayer(EntityId player);

/// Slots of the machines in the game, this one first.
Span<const i32> GetMachineSlots();
/// `slot` must be one of GetMachineSlots.
const MachineRecord &GetMachine(i32 slot);
bool HoldsPlayer(const MachineRecord &machine, EntityId player);
Span<const EntityId> GetPlayers();
/// Host only. Returns 0 for the first player, 1 for the second and so on, as levels count them. Ids have gaps: friends
/// who leave and come back get new ones.
u32 GetPlayerNumber(EntityId player);
u32 GetPlayerCapacity();
}
