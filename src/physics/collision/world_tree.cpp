/*
 * Loads, checks and saves the nodes of a four-way box tree, and prepares what its walks test
 * against. Reading turns both formats into explicit child links, then checks them, because the
 * walks follow links onto fixed stacks without checks of their own. Rays and sweeps are set up
 * once, and RayBoxMask4 then uses them for each node; ViewBoxMask4 tests a node directly.
 */
#include "physics/collision/world_tree.h"

#include "core/containers/dynamic_array.h"
#include "core/containers/resize_array.h"
#include "core/memory/aligned.h"
#include "core/streams/primitives.h"

namespace Kovra
{
WorldTree &WorldTree::operator=(WorldTree &&other) noexcept
{
    std::swap(mNodes, other.mNodes);
    std::swap(mNodeCount, other.mNodeCount);
    std::swap(mFirstLeafNode, other.mFirstLeafNode);
    return *this;
}

void WorldTree::Free()
{
    FreeAligned(mNodes);
    mNodes = nullptr;
    mNodeCount = mFirstLeafNode = 0;
}

// Old trees are stored without links: the children of node i are the nodes from 4i + 1 on.
static void DeriveHeapChildLinks(WorldTree &tree)
{
    for (u32 i = 0; i < tree.mNodeCount; ++i)
    {
        for (u32 child = 0; child < 4; ++child)
        {
            u32 &word = tree.mNodes[i].mChildren[child];
            const u32 index = 4 * i + 1 + child;
            if ((word & 255) == 0)
            {
                // In a tree of 10 nodes, child 0 of node 2 becomes a link to node 9. Child 1 would
                // be node 10, so its word becomes 0, an empty child.
                word = index < tree.mNodeCount ? index << 8 : 0;
            }
        }
    }
}

// Returns true if each node has exactly one parent, which comes before it. Every walk then ends, meets each node once,
// and needs no more stack than the depth allows.
static bool CheckLinks(const WorldTree &tree, u32 itemCount)
{
    DynamicArray<u8> depths; // 0: nobody named the node
    if (!ResizeArray(depths, tree.mNodeCount))
    {
        return false;
    }
    depths[0] = 1;
    for (u32 i = 0; i < tree.mNodeCount; ++i)
    {
        for (const u32 word : tree.mNodes[i].mChildren)
        {
            const u32 index = word >> 8;
            if (const u32 items = word & 255)
            {
                // The first test keeps itemCount - index from wrapping below 0.
                if (index > itemCount || items > itemCount - index)
                {
                    return false;
                }
            }
            else if (word && depths[i])
            {
                // Links go only forwards, so depths[i] is final when the loop reaches node i.
                // Links of nodes that nobody named are skipped, since no walk gets there.
                if (index <= i || index >= tree.mNodeCount || depths[index] || depths[i] == kDeepestTreeNode)
                {
                    return false;
                }
                depths[index] = u8(depths[i] + 1);
            }
        }
    }
    return true;
}

bool ReadWorldTreeNodes(WorldTree &tree, Stream &stream, u32 itemCount)
{
    tree.Free();
    const u32 version = ReadStreamU32(stream);
    if (version < 1 || version > 2)
    {
        return false;
    }
    const u32 count = ReadStreamU32(stream);
    // Version 1 doesn't store the number. In a heap of 21 nodes, (21 - 1) >> 2 = 5 is the first
    // without child nodes. With a count of 0 this wraps, but is not used.
    const u32 firstLeafNode = version == 2 ? ReadStreamU32(stream) : (count - 1) >> 2;
    if (count == 0)
    {
        return !stream.HasFailed();
    }
    if (CheckStreamCount(stream, count, sizeof(WorldTreeNode)) == 0)
    {
        return false;
    }
    const u32 size = count * u32(sizeof(WorldTreeNode));
    tree.mNodes = static_cast<WorldTreeNode *>(AllocAligned(size, alignof(WorldTreeNode)));
    if (!tree.mNodes)
    {
        // Leaves the stream behind the nodes, as reading them would.
        SkipStreamBytes(stream, size);
        return false;
    }
    tree.mNodeCount = count;
    tree.mFirstLeafNode = firstLeafNode < count ? firstLeafNode : count;
    ReadStreamBytes(stream, size, tree.mNodes);
    if (version == 1)
    {
        DeriveHeapChildLinks(tree);
    }
    if (!CheckLinks(tree, itemCount))
    {
        tree.Free();
    }
    return tree.mNodes != nullptr;
}

void WriteWorldTreeNodes(const WorldTree &tree, Stream &stream)
{
    WriteStreamU32(stream, 2);
    WriteStreamU32(stream, tree.mNodeCount);
    WriteStreamU32(stream, tree.mFirstLeafNode);
    WriteStreamBytes(stream, tree.mNodeCount * u32(sizeof(WorldTreeNode)), tree.mNodes);
}

TreeRay RaySetup4(const Vector3 &origin, const Vector3 &direction)
{
    // The triangle tests round. A hit on the very edge of a triangle must still lie in its box, hence the longer end.
    constexpr f32 kSlack = 1 + 0x1p-20f;
    TreeRay ray;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        // The sign bit also tells -0 from 0: its inverse is minus infinity, so the rows must swap
        // as for other negative directions.
        const bool backwards = __builtin_signbit(direction[axis]);
        ray.mOrigin[axis] = Splat4(origin[axis]);
        ray.mInverse[axis] = Splat4(1 / direction[axis]);
        ray.mInverseFar[axis] = ray.mInverse[axis] * kSlack;
        ray.mNearRow[axis] = u8(backwards ? axis + 3 : axis);
        ray.mFarRow[axis] = u8(backwards ? axis : axis + 3);
    }
    // Finite numbers times 0 give 0, but infinity and NaN give NaN, which equals nothing.
    const Vector3 zero = (origin + direction) * 0;
    if (!(zero == Vector3{}))
    {
        ray.mOrigin[0] = Splat4(1e38f); // all boxes lie behind it
        ray.mInverse[0] = ray.mInverseFar[0] = Splat4(1);
        ray.mNearRow[0] = 0;
        ray.mFarRow[0] = 3;
    }
    return ray;
}

TreeSweep SweepSetup4(const Vector3 &centre, const Vector3 &half, const Vector3 &direction)
{
    TreeSweep sweep{RaySetup4(centre, direction), {}};
    for (u32 axis = 0; axis < 3; ++axis)
    {
        // Moving the origin replaces enlarging each box. With centre 0, half 1 and direction 1, a
        // box from 5 to 6 is met from 5 - 1 = 4 to 6 + 1 = 7.
        const f32 reach = sweep.mNearRow[axis] == axis ? half[axis] : -half[axis];
        sweep.mFarOrigin[axis] = sweep.mOrigin[axis] - reach;
        sweep.mOrigin[axis] += reach;
    }
    return sweep;
}

u32 ViewBoxMask4(const WorldTreeNode &node, const ViewPlanes &planes)
{
    Float4 centres[3], halves[3];
    for (u32 axis = 0; axis < 3; ++axis)
    {
        centres[axis] = (Load4(node.mMin[axis]) + Load4(node.mMax[axis])) * 0.5f;
        halves[axis] = (Load4(node.mMax[axis]) - Load4(node.mMin[axis])) * 0.5f;
    }
    Mask4 outside{};
    for (u32 plane = 0; plane < ViewPlanes::kCount; ++plane)
    {
        Float4 inside = Splat4(planes.mDistances[plane]);
        for (u32 axis = 0; axis < 3; ++axis)
        {
            const f32 normal = planes.mNormals[plane][axis];
            // Sums up to the value of the corner furthest inside the plane. With normal 1 on x and
            // distance 10, a box from 11 to 15 gives 10 + 2 - 13 = -1, so all of it is outside.
            inside += __builtin_fabsf(normal) * halves[axis] - normal * centres[axis];
        }
        outside |= inside < 0;
    }
    return GetMaskBits(~outside);
}
}
