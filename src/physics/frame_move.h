#pragma once

// Moves characters and vehicles where their owners want, as far as the world lets them. Runs once a frame, before its
// steps.
//
// Bodies that can reach each other in this frame form an island, and one thread moves them one after the other. All
// other kinds of bodies stand still meanwhile, and are only read.

#include "physics/body_sweep.h"
#include "physics/islands.h"

namespace Kovra
{
class BroadphaseGrid;

class FrameMoveJob
{
public:
    /// Fills the grid with all active bodies, for SetActiveBodySnapshot, and finds the islands. Returns their number.
    u32 Begin(BroadphaseGrid &grid, IslandSet &islands);

    /// Any thread.
    void FrameMoveJobItem(const SimulationIsland &island, u32 index);

    /// Returns the bodies that those of an island have run into and that haven't been told yet. Call it after the job.
    Span<const BodyPair> GetTouches(u32 index) const;

private:
    struct Item
    {
        void FindNeighbours(const PhysicsBody &body, const Bounds &reach);

        DynamicArray<PhysicsBody *> mNear;
        DynamicArray<Neighbour> mNeighbours; // those that the body doesn't pass through
        DynamicArray<BodyPair> mTouches;
    };

    DynamicArray<Bounds> mReaches; // for each active body
    DynamicArray<Item> mItems;
};
}
