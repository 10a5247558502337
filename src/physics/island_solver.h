#pragma once

// The second half of a step: the bodies of an island get velocities with which they neither sink into each other nor
// slide where friction holds them. Each contact and joint in turn applies the impulse that it needs, which upsets the
// others a little, and after some iterations all agree.

namespace Kovra
{
struct SimulationIsland;

/// Finds contacts, solves the island and updates sleep. Any thread; changes only the island's members and pairs.
void SolveIsland(const SimulationIsland &island);

/// Frees the memory that solving keeps from step to step.
void FreeIslandArena();
}
