#pragma once

// Message boxes for players of a multiplayer game, while they wait for each other and when too few of them are left.
//
// Main thread.

namespace Kovra
{
void StartPartnerBox();
}
