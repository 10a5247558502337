#pragma once

// Tells the player what he can pick up, what he has taken and how to use it, and shows him where ammunition lies that
// he can use.

namespace Kovra
{
class ActorClient;

void RegisterSupplies();

/// Call each frame.
void UpdateSupplies(const ActorClient &character);
/// Call for another character.
void ResetSupplies();

/// Shows ammunition at any distance, for as long as his weapon is shown (ShowHUDTemporarily).
void ShowAllSupplies();
}
