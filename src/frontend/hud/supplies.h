#pragma once

// What lies about for the player: he is told what he could take and what he has taken, and sees where rounds lie that
// he can use.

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
