#pragma once

// The second half of a step: the bodies of an island get velocities with which they neither sink into each other nor
// slide where friction holds them. Each contact and joint in turn applies the impulse that it needs, which upsets the
// others a little, and after some rounds all agree.

namespace Kovra
{
struct SimulationIsland;

/// Contacts, solver and sleep. On any thread; changes only the island's members and pairs.
void SolveIsland(const SimulationIsland &island);

/// The memory that solving keeps from step to step.
void FreeIslandArena();
}
