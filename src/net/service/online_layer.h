#pragma once

// The program's own node of the online layer, and what stands on it. What starts, steps and stops it is named as its
// console commands are, "Network.Steam.Status" and the others.
//
// Main thread.

#include "net/service/online_service.h"
#include "net/voice/voice_chat.h"

namespace Kovra
{
/// False when nobody plays: without a user there is no layer. Again before each Connect: it brings the name that the
/// player has by now.
bool StartSteam();
void ShutdownSteam();
bool IsSteamRunning();
/// Once a frame; a second call in the same frame does nothing.
void UpdateSteam();

// Only while it runs
OnlineNode &GetOnlineNode();
Peers &GetPeers();
OnlineService &GetOnlineService();
VoiceChat &GetVoiceChat();

/// The latest of each inviter, newest first. Of players who aren't friends there is one at most.
Span<const InvitedEvent> GetInvitations();
void AcceptInvitation(u64 inviter);
/// The inviter isn't heard for a while. If he isn't a friend, no other stranger is for a minute.
void DeclineInvitation(u64 inviter);
}
