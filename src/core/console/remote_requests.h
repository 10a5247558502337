#pragma once

// What the remote console waits for. A player's machine has the command whose challenge it asked the host for, and the
// host the challenges that it has handed out.
//
// Main thread.

#include "core/containers/node_list.h"

namespace Kovra
{
struct RemoteConsoleRequest
{
    u32 mChallenge = 0;
    u32 mRequester = 0; // link to the machine that asked
    f32 mTime = 0;      // seconds, when it was handed out

    bool operator==(const RemoteConsoleRequest &) const = default;
};

struct RemoteConsole
{
    static constexpr u32 kLongestCommand = 153;

    char16_t mAwaitedCommand[kLongestCommand + 1] = {}; // empty: none
    NodeList<RemoteConsoleRequest> mRequests;
};

RemoteConsole &GetRemoteConsole();

/// Between levels, and when the program ends.
void ClearRemoteConsoleRequests();
}
