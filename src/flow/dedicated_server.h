#pragma once

// "-server=CTF" makes the program a server: it hosts one match after the other, and nobody plays on it. Others find it
// among the games of their network, or call it by its address. It waits in its lobby until enough of them are ready,
// goes with them into the match, and comes back.
//
// Main thread.

namespace Kovra
{
/// Each frame in the menus.
void UpdateDedicatedServer();
/// Each frame: runs the console lines that the admin types or pipes in, and logs how matches go.
void RunServerConsole();
}
