#pragma once

// The page on which a player chooses what he takes into a level: while it loads, or during a match, for his next life.
// What he sets counts at once while the level loads, else when he leaves the page.
//
// Main thread.

namespace Kovra
{
/// A level begins to load: nobody has confirmed anything yet.
void ResetLoadoutPage();

void RegisterLoadoutPage();
}
