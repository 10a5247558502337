#pragma once

// A request to join a game from outside the menus: an accepted invitation, joining a friend, the command line, or the
// console's "connect". There is at most one. The lobby takes it when it can.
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

/// These return false and change nothing while another request is pending.
bool RequestLobbyJoin(u64 lobby);
bool RequestLobbyJoinText(const char *lobby);
void RequestServerJoin(const NetAddress &address, u16 port);
/// `address`: "10.0.0.7:3658". Also returns false if it is no address.
bool RequestDirectJoin(const char *address);
void SetJoinPassword(const char *password);

/// Installs the handler of "+connect_lobby", "+host", "+connect" and "+password". Call it before the command line is
/// read.
void TakeLaunchArguments();
/// Registers the console's "connect".
void RegisterJoinCommand();
}
