/*
 * Compares a tree that is updated from frame to frame with a plain loop over the same boxes. Each
 * frame updates the tree, asks both for the boxes near five random places, and then moves,
 * replaces, adds or removes boxes for the next frame. A box is known by its index in the vector,
 * and that is what both searches return.
 */
#include "physics/collision/moving_box_tree.h"

#include <set>
#include <vector>

namespace Kovra
{
static Bounds MakeBoxAt(const Vector3 &centre, f32 half)
{
    Bounds box;
    box.IncludePoint(centre - Vector3{half, half, half});
    box.IncludePoint(centre + Vector3{half, half, half});
    return box;
}

static std::multiset<u32> FindInTree(const MovingBoxTree &tree, const Bounds &where)
{
    // A multiset, so that a box reported twice by the tree shows up as a difference.
    std::multiset<u32> found;
    BoxWalkWorldTree(tree.GetTree(), where, [&found](u32 place) { found.insert(place); });
    return found;
}

static std::multiset<u32> FindByLoop(const std::vector<Bounds> &boxes, const Bounds &where)
{
    std::multiset<u32> found;
    for (u32 place = 0; place < boxes.size(); ++place)
    {
        if (boxes[place].Overlaps(where))
        {
            found.insert(place);
        }
    }
    return found;
}

// Most boxes wander. Now and then one comes, goes or is suddenly elsewhere, and sometimes a crowd does.
TEST(MovingBoxTree, AgreesWithALoopWhileBoxesComeGoAndJump)
{
    RandomState random = {5, 8};
    const auto someBox = [&random]
    { return MakeBoxAt(RandomUnitVector(random) * RandomFloatInRange(random, 0, 60), 0.5f); };
    for (const u32 count : {0u, 1u, 3u, 5u, 40u, 700u})
    {
        std::vector<Bounds> boxes(count);
        for (Bounds &box : boxes)
        {
            box = someBox();
        }
        MovingBoxTree tree;
        size_t found = 0;
        for (u32 frame = 0; frame < 400; ++frame)
        {
            // The tree lives through all 400 frames, so an error left by one update can still
            // surface later. An empty vector must be accepted too.
            ASSERT_TRUE(tree.Update(boxes));
            for (u32 i = 0; i < 5; ++i)
            {
                const Bounds where = MakeBoxAt(RandomUnitVector(random) * RandomFloatInRange(random, 0, 60), 10);
                const std::multiset<u32> inTree = FindInTree(tree, where);
                ASSERT_EQ(inTree, FindByLoop(boxes, where)) << count << " boxes, frame " << frame;
                found += inTree.size();
            }
            for (Bounds &box : boxes)
            {
                const Vector3 step = RandomUnitVector(random) * 0.1f;
                // An empty box has its minimum above its maximum and no centre to move, so it
                // stays empty until it is replaced.
                box = box.x.mMin > box.x.mMax ? box : MakeBoxAt(box.GetCentre() + step, 0.5f);
            }
            // Multiples of 90 are also multiples of 3, so a crowd always vanishes: of 700 boxes,
            // up to 175 turn empty at once. Single boxes mostly jump elsewhere.
            const u32 changes = frame % 90 == 0 ? count / 4 : 1;
            for (u32 i = 0; i < changes && !boxes.empty(); ++i)
            {
                boxes[RandomIntInRange(random, 0, i32(boxes.size()) - 1)] = frame % 3 ? someBox() : Bounds();
            }
            // 58 boxes are added and 37 removed over the run, so even the vector that starts empty
            // ends with 21.
            if (frame % 7 == 0)
            {
                boxes.push_back(someBox());
            }
            if (frame % 11 == 0 && !boxes.empty())
            {
                boxes.pop_back();
            }
        }
        // Guards against a run in which both sides agree merely because they find nothing.
        EXPECT_GT(found, 50u);
    }
}
}
