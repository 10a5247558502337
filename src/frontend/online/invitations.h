#pragma once

// Invitations: players whom the player can call into his lobby, and those who call him: "Frontend.Invite.".
//
// Main thread.

namespace Kovra
{
void RegisterInvitations();
void DeleteInvitationBox();
}
