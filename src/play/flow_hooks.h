#pragma once

// Functions that the game flow needs from the network and the lobby. Each owner sets its own at start-up; without them
// the game behaves as on a single machine. Steps that are only to be called at a certain moment have their line in
// flow_steps.cpp or update_tasks.cpp instead.

#include "core/types.h"

namespace Kovra
{
enum class DisconnectReason : u32;

struct FlowHooks
{
    // Owner: net/game/lobby_game.cpp.
    bool (*mIsGameReady)();               // the lobby lets the level start
    DisconnectReason (*mGetSessionEnd)(); // why the running level can't go on, or None

    /// Owner: the player's progress. Called for levels of the solo campaign.
    void (*mEnterSoloLevel)(NameHash level);

    // Owner: net/game/joining_players.cpp.
    bool (*mArePlayersReady)(); // host: all players have loaded the level
    bool (*mIsHostReady)();     // guests: the host's level runs, and its state has arrived

    // Owner: net/game/network_game.cpp.
    void (*mDisconnectPlayer)(EntityId player, DisconnectReason reason); // host: kicks the player and sends the reason
};
extern FlowHooks gFlowHooks;

/// Calls the hook. Without a function the result is false, 0 or nothing.
template <class Result, class... Parameters, class... Arguments>
Result CallHook(Result (*hook)(Parameters...), Arguments &&...arguments)
{
    return hook ? hook(arguments...) : Result();
}
}
