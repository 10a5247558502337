#pragma once

namespace Kovra
{
class ActorClient;

// How the state of this machine's player changes what he hears. Badly hurt, or out of breath behind a scope, he hears
// his own heart. There are mixes for a player who is hurt, dead, looking through a sight or holding his breath, and
// one for a player who hasn't fought for a while. His own body muffles nothing.

/// Each frame, for the character that he controls.
void UpdatePlayerHearing(const ActorClient &character);
/// Call it when he has no character any more.
void ResetPlayerHearing();
}
