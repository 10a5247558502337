#pragma once

#include "core/containers/dynamic_array.h"
#include "physics/collision/world_tree.h"

namespace Kovra
{
/// A tree over boxes that move a little from frame to frame, while a few come and go. Each is known by its place among
/// them; at a place with an empty box nothing stands. Any owner, any thread.
///
/// Who comes, or is suddenly elsewhere, first stands in a small tree of newcomers: thousands of others needn't be
/// sorted anew for one.
class MovingBoxTree
{
public:
    /// Follows the boxes. False when there is no memory: the tree is empty then.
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

    // The first node has the tree of those who have settled as its first child, that of the newcomers as its second.
    WorldTree mTree;
    u32 mNodeCapacity = 0;
    u32 mSettledNodes = 0;             // with the first one
    DynamicArray<Standing> mStandings; // by place
    u32 mMostNewcomers = 0;
    u32 mUpdates = 0; // since all were sorted

    DynamicArray<u32> mPlaces; // of those that are being sorted
    DynamicArray<Bounds> mBoxes;
};
}
