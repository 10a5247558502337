#pragma once

#include "core/containers/dynamic_array.h"
#include "physics/collision/world_tree.h"

namespace Kovra
{
/// A tree over boxes that move a little from frame to frame, while a few are added and removed. Each box is known by
/// its index; an empty box means that there is nothing at that index. Any thread.
///
/// New boxes, and those that have jumped, first go into a small tree of newcomers, so that thousands of others needn't
/// be sorted again for one.
class MovingBoxTree
{
public:
    /// Updates the tree for the boxes. Returns false, with an empty tree, if out of memory.
    bool Update(Span<const Bounds> boxes);
    void Clear();
    const WorldTree &GetTree() const { return mTree; }
    WorldTree &GetTree() { return mTree; } // for WalkWorldTreeVisible

private:
    enum class Standing : u8
    {
        Nowhere,
        Settled,
        Newcomer,
    };

    bool Sort(Span<const Bounds> boxes);
    bool SortNewcomers(Span<const Bounds> boxes);
    bool FindNewcomers(Span<const Bounds> boxes);
    void CollectPlaces(Standing standing);
    bool AddTree(Span<const Bounds> boxes, u32 topChild);
    void Stretch(Span<const Bounds> boxes);

    // The first child of the first node is the tree of the settled boxes, the second one that of the newcomers.
    WorldTree mTree;
    u32 mNodeCapacity = 0;
    u32 mSettledNodes = 0;             // with the first one
    DynamicArray<Standing> mStandings; // by index
    u32 mMostNewcomers = 0;
    u32 mUpdates = 0; // since all were sorted

    DynamicArray<u32> mPlaces; // of those that are being sorted
    DynamicArray<Bounds> mBoxes;
};
}
