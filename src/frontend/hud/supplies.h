#pragma once

// What lies about for the player, and what he carries: he is told what he could take, what he has taken and how to use
// it, and sees where rounds lie that he can use.

namespace Kovra
{
class ActorClient;

void RegisterSupplies();

/// Each frame.
void UpdateSupplies(const ActorClient &character);
/// For another character.
void ResetSupplies();

/// Rounds are shown wherever they lie, for as long as his weapon is (ShowHUDTemporarily).
void ShowAllSupplies();
}
