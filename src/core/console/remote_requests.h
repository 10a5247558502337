#pragma once

// Pending requests of the remote console. A player's machine keeps the command for which it has asked the host for a
// challenge, the host keeps the challenges that it has handed out.
//
// Main thread.

#include "core/containers/node_list.h"

namespace Kovra
{
struct RemoteConsoleRequest
{
    u32 mChallenge = 0;
    u32 mRequester = 0; // link to the machine that asked
    f32 mTime = 0;      // seconds, when the challenge was handed out

    bool operator==(const RemoteConsoleRequest &) const = default;
};

struct RemoteConsole
{
    static constexpr u32 kLongestCommand = 153;

    char16_t mAwaitedCommand[kLongestCommand + 1] = {}; // empty: none
    NodeList<RemoteConsoleRequest> mRequests;
};

RemoteConsole &GetRemoteConsole();

/// Call between levels and when the program ends.
void ClearRemoteConsoleRequests();
}
