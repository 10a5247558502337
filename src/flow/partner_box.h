#pragma once

// What players of a game with others are told while they wait for each other, and when too few of them are left.
//
// Main thread.

namespace Kovra
{
void StartPartnerBox();
}
