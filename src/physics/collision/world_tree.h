#pragma once

// The tree of boxes over everything that doesn't move: static quads, collision meshes, instances, navigation nodes.
// Each node holds the boxes of four children, and a walk tests all four at once.
//
//     BuildWorldTree(tree, boxes, order);          // where data is made: then bring the items into that order
//     ReadWorldTreeNodes(tree, stream, itemCount); // where it is loaded: refuses what a walk couldn't survive
//
// Walks only read, and may run on any thread while the tree isn't being built or loaded, except for
// WalkWorldTreeVisible.

#include "core/maths/bounds.h"
#include "core/maths/float4.h"
#include "core/maths/random.h"
#include "physics/collision/box_halving.h"

namespace Kovra
{
class Stream;

/// As in data files. If the low 8 bits of a child word are 0, the others are the index of a node. Otherwise they are a
/// number of items, and the others are the index of the first. A word of 0 is an empty child, with a box that nothing
/// meets.
struct alignas(128) WorldTreeNode
{
    f32 mMin[3][4]; // by axis, then by child
    f32 mMax[3][4];
    u32 mChildren[4];
    u32 mRetestFrame[4]; // when WalkWorldTreeVisible asks again whether something hides the child

    Bounds GetChildBounds(u32 child) const
    {
        return {{mMin[0][child], mMax[0][child]}, {mMin[1][child], mMax[1][child]}, {mMin[2][child], mMax[2][child]}};
    }
};
static_assert(sizeof(WorldTreeNode) == 128);

struct WorldTree
{
    WorldTreeNode *mNodes = nullptr;
    u32 mNodeCount = 0;
    u32 mFirstLeafNode = 0; // no node before it has items

    WorldTree() = default;
    ~WorldTree() { Free(); }
    WorldTree(WorldTree &&other) noexcept { *this = static_cast<WorldTree &&>(other); }
    WorldTree &operator=(WorldTree &&other) noexcept;
    void Free();
};

/// Builds a tree whose leaves hold one item each.
[[nodiscard]] bool BuildWorldTree(WorldTree &tree, Span<const Bounds> boxes,
                                  HalvingAxis axis = HalvingAxis::SmallestHalves);

/// Builds a tree whose leaves hold up to three consecutive items. The owner must reorder its items for it: the item at
/// index p was at outOrder[p], an array as long as `boxes`. Faster for rays.
[[nodiscard]] bool BuildWorldTree(WorldTree &tree, Span<const Bounds> boxes, u32 *outOrder);

/// Returns false, with an empty tree, for an unknown version, if out of memory, or if nodes name items or nodes that
/// don't exist, form a cycle or lie too deep.
[[nodiscard]] bool ReadWorldTreeNodes(WorldTree &tree, Stream &stream, u32 itemCount);
void WriteWorldTreeNodes(const WorldTree &tree, Stream &stream);

/// Maximum depth of a tree, which bounds the stack of the walks. No tree of ours comes near.
inline constexpr u32 kDeepestTreeNode = 40;
inline constexpr u32 kTreeStackSize = 3 * kDeepestTreeNode + 4;

/// A ray as the tree tests it: each number four times.
struct TreeRay
{
    Float4 mOrigin[3];
    Float4 mInverse[3];    // 1 / direction
    Float4 mInverseFar[3]; // a little more
    u8 mNearRow[3];        // of a node's six rows of bounds, those that the ray meets first
    u8 mFarRow[3];
};

/// A ray with an infinite number or a NaN meets nothing.
TreeRay RaySetup4(const Vector3 &origin, const Vector3 &direction);

/// A box that moves along a ray. It tests the ray against boxes that are enlarged by its own size.
struct TreeSweep : TreeRay
{
    Float4 mFarOrigin[3];
};

/// half: half the box's size.
TreeSweep SweepSetup4(const Vector3 &centre, const Vector3 &half, const Vector3 &direction);

inline const Float4 (&GetFarOrigin(const TreeRay &ray))[3]
{
    return ray.mOrigin;
}
inline const Float4 (&GetFarOrigin(const TreeSweep &sweep))[3]
{
    return sweep.mFarOrigin;
}

/// Returns a bit for each child whose box the ray meets between 0 and the limit, and where it does, in units of its
/// direction.
template <class Ray>
u32 RayBoxMask4(const WorldTreeNode &node, const Ray &ray, f32 limit, Float4 &outDistances)
{
    // A ray along a box's side gives 0 * infinity here. Min4 and Max4 then keep what the other axes say.
    const f32 *rows = node.mMin[0];
    Float4 near = Splat4(0), far = Splat4(limit);
    for (u32 axis = 0; axis < 3; ++axis)
    {
        near = Max4((Load4(rows + 4 * ray.mNearRow[axis]) - ray.mOrigin[axis]) * ray.mInverse[axis], near);
        far = Min4((Load4(rows + 4 * ray.mFarRow[axis]) - GetFarOrigin(ray)[axis]) * ray.mInverseFar[axis], far);
    }
    outDistances = near;
    return GetMaskBits(near <= far);
}

/// Calls testItem(index) for the items whose leaves the ray meets before `limit`, near leaves first. testItem may lower
/// the variable that is the limit; a negative one ends the walk.
template <class Ray, class TestItem>
void RayWalkWorldTree(const WorldTree &tree, const Ray &ray, const f32 &limit, TestItem &&testItem)
{
    // Two arrays, because reading at once what was just written in two parts stalls the processor.
    f32 distances[kTreeStackSize];
    u32 children[kTreeStackSize];
    u32 count = tree.mNodeCount ? 1 : 0;
    distances[0] = 0;
    children[0] = 0;
    while (count)
    {
        const u32 word = children[--count];
        if (distances[count] > limit)
        {
            continue;
        }
        const u32 index = word >> 8;
        if (const u32 items = word & 255)
        {
            for (u32 i = 0; i < items; ++i)
            {
                testItem(index + i);
            }
            continue;
        }
        const WorldTreeNode &node = tree.mNodes[index];
        alignas(16) Float4 near;
        const u32 first = count;
        for (u32 mask = RayBoxMask4(node, ray, limit, near); mask; mask &= mask - 1)
        {
            const u32 child = u32(__builtin_ctz(mask));
            if (node.mChildren[child] == 0)
            {
                continue;
            }
            u32 place = count++; // the nearest on top
            for (; place > first && distances[place - 1] < near[child]; --place)
            {
                distances[place] = distances[place - 1];
                children[place] = children[place - 1];
            }
            distances[place] = near[child];
            children[place] = node.mChildren[child];
        }
    }
}

/// testNode(node) returns a bit for each child to visit. Calls visitLeaf(index) for the items of visited leaves.
template <class TestNode, class VisitLeaf>
void WalkWorldTree(const WorldTree &tree, TestNode &&testNode, VisitLeaf &&visitLeaf)
{
    u32 stack[kTreeStackSize];
    u32 count = tree.mNodeCount ? 1 : 0;
    stack[0] = 0;
    while (count)
    {
        WorldTreeNode &node = tree.mNodes[stack[--count]];
        for (u32 mask = testNode(node); mask; mask &= mask - 1)
        {
            const u32 word = node.mChildren[__builtin_ctz(mask)];
            for (u32 i = 0; i < (word & 255); ++i)
            {
                visitLeaf((word >> 8) + i);
            }
            if ((word & 255) == 0 && word)
            {
                stack[count++] = word >> 8;
            }
        }
    }
}

/// Calls visit(index) for the items whose leaf's box meets the given one. Boxes that touch meet.
template <class Visit>
void BoxWalkWorldTree(const WorldTree &tree, const Bounds &box, Visit &&visit)
{
    const auto test = [&box](const WorldTreeNode &node)
    {
        Mask4 meets = ~Mask4{};
        for (u32 axis = 0; axis < 3; ++axis)
        {
            meets &= Load4(node.mMin[axis]) <= box[axis].mMax;
            meets &= Load4(node.mMax[axis]) >= box[axis].mMin;
        }
        return GetMaskBits(meets);
    };
    WalkWorldTree(tree, test, visit);
}

/// The sides of a view. A point p is inside when distance - normal . p is positive for each.
struct ViewPlanes
{
    static constexpr u32 kCount = 5;
    Vector3 mNormals[kCount];
    f32 mDistances[kCount];
};

u32 ViewBoxMask4(const WorldTreeNode &node, const ViewPlanes &planes);

/// Calls visit(index) for the items whose leaf's box may be seen. isVisible(box, isLeaf) returns whether nothing hides
/// a box; a visible one isn't tested again for 10 to 20 frames. One walk of a tree at a time.
template <class IsVisible, class Visit>
void WalkWorldTreeVisible(WorldTree &tree, const ViewPlanes &planes, u32 frame, IsVisible &&isVisible, Visit &&visit)
{
    const auto test = [&](WorldTreeNode &node)
    {
        const u32 inView = ViewBoxMask4(node, planes);
        u32 visible = inView;
        for (u32 mask = inView; mask; mask &= mask - 1)
        {
            const u32 child = u32(__builtin_ctz(mask));
            if (node.mRetestFrame[child] >= frame)
            {
                continue;
            }
            if (isVisible(node.GetChildBounds(child), (node.mChildren[child] & 255) != 0))
            {
                node.mRetestFrame[child] = frame + 10 + (StepRandom(GetThreadRandom()) >> 1) % 11;
            }
            else
            {
                visible &= ~(1u << child);
            }
        }
        return visible;
    };
    WalkWorldTree(tree, test, visit);
}
}
