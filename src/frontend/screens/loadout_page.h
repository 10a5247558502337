#pragma once

// The loadout page: opens while a level loads, and during a match for the player's next life. Changes take effect at
// once while the level loads, else when he leaves the page.
//
// Main thread.

namespace Kovra
{
/// Call when a level begins to load: nobody has confirmed anything yet.
void ResetLoadoutPage();

void RegisterLoadoutPage();
}
