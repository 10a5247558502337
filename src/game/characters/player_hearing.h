#pragma once

namespace Kovra
{
class ActorClient;

// What the state of this machine's player does to all that he hears. Badly hurt, or out of breath behind a scope, he
// hears his own heart; and there are mixes for who is hurt, who is dead, and who looks through glass. His own body
// muffles nothing.

/// Each frame, of the character that he steers.
void UpdatePlayerHearing(const ActorClient &character);
/// He has none any longer.
void ResetPlayerHearing();
}
