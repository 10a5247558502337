#pragma once

// A list for each team, side by side: "Frontend.Lobby.Team1." counts them from 1, "Network.Lobby.GetPlayerNameTeam0"
// from 0. Their rows end with the last member.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
struct LobbyMember;

/// Returns null for an empty slot, and outside a lobby.
LobbyMember *FindTeamMember(u32 team, u32 place);
const char16_t *GetTeamName(u32 team);

bool IsMemberReady(const LobbyMember &member);
bool IsInGame(const LobbyMember &member);
bool IsMuted(const LobbyMember &member);
bool IsTalking(const LobbyMember &member);
bool HasMicrophone(const LobbyMember &member);
bool IsMemberFriend(const LobbyMember &member);

/// For commands that fill an image: shows that the member is muted, else that he speaks, else that he is the host.
/// Shows nothing for others, and for null.
bool ShowSignOf(const LobbyMember *member);

void RegisterTeamLists();
}
