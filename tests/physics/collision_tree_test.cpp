/*
 * Compares walks through the four-way world tree with plain loops over the same boxes, and pins
 * down the tree's shape, its reader's checks and its memory of visible items. MakeBoxes supplies
 * random boxes and MeetsRay the reference answer for rays. MakeNode and ReadNodes put hand-made
 * nodes through a stream, so that the reader meets links that the builder wouldn't make. The
 * visibility test depends on the order of its walks, since each one may use what an earlier one
 * found out.
 */
#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
#include "physics/collision/world_tree.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <set>
#include <vector>

namespace Kovra
{
static std::vector<Bounds> MakeBoxes(RandomState &random, u32 count)
{
    std::vector<Bounds> boxes(count);
    for (Bounds &box : boxes)
    {
        for (u32 axis = 0; axis < 3; ++axis)
        {
            const f32 least = std::floor(RandomFloatInRange(random, 0, 50)); // many touch
            box[axis] = {least, least + f32(RandomIntInRange(random, 0, 3))};
        }
    }
    return boxes;
}

// Cuts the ray down to its stretch between each pair of sides; the box is met if something is
// left. Touching counts, and starting at 0 and limit leaves out boxes behind or beyond.
static bool MeetsRay(const Bounds &box, const Vector3 &origin, const Vector3 &direction, f32 limit)
{
    f64 near = 0, far = limit;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        if (direction[axis] == 0)
        {
            // A ray parallel to these sides never crosses them. Dividing would give 0 / 0 for an
            // origin exactly on a side.
            if (origin[axis] < box[axis].mMin || origin[axis] > box[axis].mMax)
            {
                return false;
            }
            continue;
        }
        const f64 a = (f64(box[axis].mMin) - origin[axis]) / direction[axis];
        const f64 b = (f64(box[axis].mMax) - origin[axis]) / direction[axis];
        near = std::max(near, std::min(a, b));
        far = std::min(far, std::max(a, b));
    }
    return near <= far;
}

// Both kinds of tree, of every small size and some larger: walks find the items that a loop over all boxes finds.
TEST(CollisionTree, WalksFindWhatALoopFinds)
{
    RandomState random;
    for (const u32 count : {0u, 1u, 4u, 5u, 6u, 7u, 8u, 9u, 13u, 16u, 17u, 31u, 64u, 100u, 257u, 3000u})
    {
        std::vector<Bounds> boxes = MakeBoxes(random, count);
        for (const bool inRuns : {false, true})
        {
            WorldTree tree;
            std::vector<u32> order(count);
            if (inRuns)
            {
                ASSERT_TRUE(BuildWorldTree(tree, {boxes.data(), count}, order.data()));
                std::vector<Bounds> sorted;
                // A tree built with an order numbers its items by their new places, so the boxes
                // must follow before the walks are checked. This has to come before order is
                // sorted below.
                for (const u32 index : order)
                {
                    sorted.push_back(boxes[index]);
                }
                std::sort(order.begin(), order.end());
                EXPECT_EQ(std::unique(order.begin(), order.end()), order.end());
                boxes = sorted;
            }
            else
            {
                ASSERT_TRUE(BuildWorldTree(tree, {boxes.data(), count}));
            }

            std::vector<u32> all;
            // No box goes below 0 or above 53, so this query meets them all. List and set having
            // the same size shows that no item comes twice.
            BoxWalkWorldTree(tree, {{-1, 60}, {-1, 60}, {-1, 60}}, [&](u32 item) { all.push_back(item); });
            EXPECT_EQ(all.size(), count);
            EXPECT_EQ(std::set<u32>(all.begin(), all.end()).size(), count);

            for (u32 i = 0; i < 50; ++i)
            {
                const Bounds query = MakeBoxes(random, 1)[0];
                std::set<u32> found;
                BoxWalkWorldTree(tree, query, [&](u32 item) { found.insert(item); });
                Vector3 origin{query.x.mMin, query.y.mMin, query.z.mMin};
                Vector3 direction = RandomUnitVector(random);
                // The origin has whole coordinates like the boxes, so every third ray, along x or
                // y, can run exactly in a side.
                direction =
                    i % 3 ? direction : Vector3{f32(i % 2), i % 2 ? 0.0f : -1.0f, 0.0f}; // along the boxes' sides
                const f32 limit = 20;
                std::set<u32> hit;
                RayWalkWorldTree(tree, RaySetup4(origin, direction), limit, [&](u32 item) { hit.insert(item); });
                for (u32 item = 0; item < count; ++item)
                {
                    // Leaves may hold more than what their box lets through, never less.
                    EXPECT_TRUE(!boxes[item].Overlaps(query) || found.count(item));
                    EXPECT_TRUE(!MeetsRay(boxes[item], origin, direction, limit) || hit.count(item));
                }
                // Finding too much is allowed above, so this keeps a walk from simply returning
                // everything: of 3000 items at most 754.
                EXPECT_TRUE(inRuns || found.size() <= count / 4 + 4);
            }
        }
    }
}

TEST(CollisionTree, ShapeFollowsTheNumberOfItems)
{
    Bounds boxes[5];
    for (u32 i = 0; i < 5; ++i)
    {
        const f32 x = f32(4 - i) * 10; // in the order 4, 3, 2, 1, 0
        boxes[i] = {{x, x + 1}, {0, 1}, {0, 1}};
    }
    WorldTree tree;
    ASSERT_TRUE(BuildWorldTree(tree, {boxes, 4}));
    EXPECT_EQ(tree.mNodeCount, 1u);
    // A child word holds an index above its low byte, and in the low byte the number of items, or
    // 0 for a link to a node. This is one item, number 3.
    EXPECT_EQ(tree.mNodes[0].mChildren[3], 3u << 8 | 1);

    ASSERT_TRUE(BuildWorldTree(tree, boxes));
    ASSERT_EQ(tree.mNodeCount, 2u);
    EXPECT_EQ(tree.mFirstLeafNode, 0u);
    // Five items need a second node: the first word leads to node 1 with items 4, 3 and 2, while
    // items 1 and 0 stay in the root. A word of 0 is an empty child.
    const u32 words[2][4] = {{1 << 8, 0, 1 << 8 | 1, 0 << 8 | 1}, {4 << 8 | 1, 3 << 8 | 1, 2 << 8 | 1, 0}};
    for (u32 i = 0; i < 8; ++i)
    {
        EXPECT_EQ(tree.mNodes[i / 4].mChildren[i % 4], words[i / 4][i % 4]);
    }
    EXPECT_GT(tree.mNodes[0].mMin[0][1], tree.mNodes[0].mMax[0][1]); // nothing meets an empty child

    u32 order[5];
    ASSERT_TRUE(BuildWorldTree(tree, boxes, order));
    ASSERT_EQ(tree.mNodeCount, 1u);
    // With an order, a leaf can hold a run: 0 << 8 | 2 is two items from place 0. The first is box
    // 4, which has the least x.
    EXPECT_EQ(tree.mNodes[0].mChildren[0], 2u);
    EXPECT_EQ(order[0], 4u);
}

// Takes at most four child words; those not given stay 0, which means empty.
static WorldTreeNode MakeNode(std::initializer_list<u32> children)
{
    WorldTreeNode node{};
    std::copy(children.begin(), children.end(), node.mChildren);
    return node;
}

static bool ReadNodes(const std::vector<WorldTreeNode> &nodes, u32 version, u32 itemCount, WorldTree &tree)
{
    MemoryStream stream;
    WriteStreamU32(stream, version);
    WriteStreamU32(stream, u32(nodes.size()));
    if (version == 2)
    {
        WriteStreamU32(stream, 0);
    }
    WriteStreamBytes(stream, u32(nodes.size() * sizeof(WorldTreeNode)), nodes.data());
    MemoryStream input(stream.GetData());
    return ReadWorldTreeNodes(tree, input, itemCount);
}

TEST(CollisionTree, RefusesWhatAWalkCouldNotSurvive)
{
    WorldTree tree;
    const u32 leaf = 0 << 8 | 2;
    EXPECT_TRUE(ReadNodes({MakeNode({1 << 8, leaf}), MakeNode({leaf})}, 2, 2, tree));
    EXPECT_FALSE(ReadNodes({MakeNode({1 << 8, leaf}), MakeNode({leaf})}, 2, 1, tree)); // an item too many
    // The tree still held the nodes of the successful read above; a refusal must clear them.
    EXPECT_EQ(tree.mNodeCount, 0u);
    EXPECT_FALSE(ReadNodes({MakeNode({0xffffffu << 8 | 2})}, 2, 2, tree));
    EXPECT_FALSE(ReadNodes({MakeNode({2 << 8, leaf}), MakeNode({leaf})}, 2, 2, tree));                 // no such node
    EXPECT_FALSE(ReadNodes({MakeNode({1 << 8}), MakeNode({1 << 8})}, 2, 2, tree));                     // its own child
    EXPECT_FALSE(ReadNodes({MakeNode({1 << 8}), MakeNode({2 << 8}), MakeNode({1 << 8})}, 2, 2, tree)); // a circle
    EXPECT_FALSE(ReadNodes({MakeNode({1 << 8, 1 << 8}), MakeNode({leaf})}, 2, 2, tree));               // two parents
    EXPECT_FALSE(ReadNodes({MakeNode({leaf})}, 3, 2, tree)); // unknown version
    std::vector<WorldTreeNode> chain;
    // Each node leads only to the next, so there is no circle and no second parent. What is wrong
    // is the depth of 61 levels.
    for (u32 i = 1; i <= 60; ++i)
    {
        chain.push_back(MakeNode({i << 8}));
    }
    chain.push_back(MakeNode({leaf}));
    EXPECT_FALSE(ReadNodes(chain, 2, 2, tree));

    // The header promises 33554432 nodes, but the data ends right after it.
    const u32 tooMany[] = {2, 0x02000000, 0};
    MemoryStream lie(tooMany, sizeof(tooMany));
    EXPECT_FALSE(ReadWorldTreeNodes(tree, lie, 1));
}

TEST(CollisionTree, OldTreesGetTheirLinks)
{
    const u32 leaf = 0 << 8 | 1;
    const WorldTreeNode bottom = MakeNode({leaf, leaf, leaf, leaf});
    WorldTree tree;
    // In version 1 links follow from position: child c of node n is node 4 * n + c + 1. The stored
    // 77 therefore becomes 1, and the second child of node 1 would be node 6, where only 5 exist.
    ASSERT_TRUE(
        ReadNodes({MakeNode({77 << 8, 0, 0, 0}), MakeNode({leaf, 0, 0, 0}), bottom, bottom, bottom}, 1, 1, tree));
    EXPECT_EQ(tree.mNodes[0].mChildren[0], 1u << 8);
    EXPECT_EQ(tree.mNodes[0].mChildren[3], 4u << 8);
    EXPECT_EQ(tree.mNodes[1].mChildren[0], leaf);
    EXPECT_EQ(tree.mNodes[1].mChildren[1], 0u); // beyond the last node
    EXPECT_EQ(tree.mFirstLeafNode, 1u);
}

TEST(CollisionTree, HiddenItemsAreAskedForAgainLater)
{
    RandomState random;
    const std::vector<Bounds> boxes = MakeBoxes(random, 300);
    WorldTree tree;
    ASSERT_TRUE(BuildWorldTree(tree, {boxes.data(), 300}));
    // x in 10 to 30, the other planes far away.
    const ViewPlanes planes{{{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, -1, 0}}, {30, -10, 1000, 1000, 1000}};
    u32 questions = 0;
    const auto walk = [&](u32 frame, bool visible)
    {
        std::set<u32> seen;
        questions = 0;
        const auto isVisible = [&](const Bounds &, bool)
        {
            ++questions;
            return visible;
        };
        WalkWorldTreeVisible(tree, planes, frame, isVisible, [&](u32 item) { seen.insert(item); });
        return seen;
    };

    // Hidden is not remembered, so the same frame may ask again. Visible is: 10 frames later
    // nobody is asked, although the answer would now be no, and 21 frames later the question is
    // put again.
    EXPECT_TRUE(walk(100, false).empty());
    const std::set<u32> seen = walk(100, true);
    for (u32 i = 0; i < 300; ++i)
    {
        // Leaves hold single items here, so the result must match exactly, boxes that only touch
        // 10 or 30 included.
        EXPECT_EQ(seen.count(i), u32(boxes[i].x.mMax >= 10 && boxes[i].x.mMin <= 30));
    }
    EXPECT_GT(questions, 0u);
    EXPECT_EQ(walk(110, false), seen); // still taken for visible
    EXPECT_EQ(questions, 0u);
    EXPECT_TRUE(walk(121, false).empty());
}
}
