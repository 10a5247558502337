#pragma once

// "-server=CTF" makes the program a dedicated server, which hosts one match after the other. Players find it in the
// server browser of their network, or join by its address. It waits in its lobby until enough of them are ready, goes
// with them into the match, and comes back.
//
// Main thread.

namespace Kovra
{
/// Call each frame in the menus.
void UpdateDedicatedServer();
/// Call each frame: runs the console commands that the admin types or pipes in, and logs how matches go.
void RunServerConsole();
}
