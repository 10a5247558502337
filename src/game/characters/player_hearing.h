#pragma once

namespace Kovra
{
class ActorClient;

// What the state of this machine's player does to all that he hears. Badly hurt, or out of breath behind a scope, he
// hears his own heart; and there are mixes for who is hurt, who is dead, who looks through glass, and who has had
// nothing to do with weapons for a while. His own body muffles nothing.

/// Each frame, of the character that he steers.
void UpdatePlayerHearing(const ActorClient &character);
/// He has none any longer.
void ResetPlayerHearing();
}
