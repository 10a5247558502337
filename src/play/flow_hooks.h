#pragma once

// What the game flow asks of the network and the lobby. The owner of each group enters his functions at start-up;
// without them the answers are those of a game on this machine alone. What is only to be called at some moment isn't
// here: it has its line in flow_steps.cpp or update_tasks.cpp.

#include "core/types.h"

namespace Kovra
{
enum class DisconnectReason : u32;

struct FlowHooks
{
    // Owner: net/game/lobby_game.cpp.
    bool (*mIsGameReady)();               // the lobby lets the level begin
    DisconnectReason (*mGetSessionEnd)(); // why the running level can't go on, or None

    /// Owner: the player's progress. The level is one of the solo campaign.
    void (*mEnterSoloLevel)(NameHash level);

    // Owner: net/game/joining_players.cpp.
    bool (*mArePlayersReady)(); // host: all who play have loaded the level
    bool (*mIsHostReady)();     // the others: the host's level runs, and they know its state

    // Owner: net/game/network_game.cpp.
    void (*mDisconnectPlayer)(EntityId player, DisconnectReason reason); // host: he is put out, and told why
};
extern FlowHooks gFlowHooks;

/// Without a function the answer is false, 0 or nothing.
template <class Result, class... Parameters, class... Arguments>
Result CallHook(Result (*hook)(Parameters...), Arguments &&...arguments)
{
    return hook ? hook(arguments...) : Result();
}
}
