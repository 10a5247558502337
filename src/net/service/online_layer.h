#pragma once

// The program's own node of the online layer, and the services built on it. The functions that start, update and stop
// it are named like its console commands, "Network.Steam.Status" and the others.
//
// Main thread.

#include "net/service/online_service.h"
#include "net/voice/voice_chat.h"

namespace Kovra
{
/// Returns false if no player is signed in: the layer needs a user. Call it before each Connect, to update the player's
/// name.
bool StartSteam();
void ShutdownSteam();
bool IsSteamRunning();
/// Once a frame; a second call in the same frame does nothing.
void UpdateSteam();

// Only while it is running
OnlineNode &GetOnlineNode();
Peers &GetPeers();
OnlineService &GetOnlineService();
VoiceChat &GetVoiceChat();

/// The latest invitation of each inviter, newest first. At most one is from a player who isn't a friend.
Span<const InvitedEvent> GetInvitations();
void AcceptInvitation(u64 inviter);
/// Ignores the inviter for a while. If the inviter isn't a friend, ignores all other strangers for a minute too.
void DeclineInvitation(u64 inviter);
}
