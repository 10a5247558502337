#pragma once

// A wish to join a game that comes from outside the menus: an invitation that was accepted, a friend who is joined, the
// command line, or the console's "connect". There is one at most. The lobby takes it when it can.
//
// Main thread.

#include "net/packets/address.h"

namespace Kovra
{
struct PendingJoinRequest
{
    bool mIsPending = false;
    u64 mLobby = 0; // 0: a server
    NetAddress mAddress;
    u16 mPort = 0;
    char mPassword[64] = ""; // UTF-8
};

const PendingJoinRequest &GetJoinRequest();
void ClearJoinRequest();

/// False, and nothing changes, while another one waits.
bool RequestLobbyJoin(u64 lobby);
bool RequestLobbyJoinText(const char *lobby);
void RequestServerJoin(const NetAddress &address, u16 port);
/// "10.0.0.7:3658". False when it is no address.
bool RequestDirectJoin(const char *address);
void SetJoinPassword(const char *password);

/// "+connect_lobby", "+host", "+connect" and "+password" of the command line. Before that is read.
void TakeLaunchArguments();
/// "connect"
void RegisterJoinCommand();
}
