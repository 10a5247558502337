/*
 * Tests ordered and hashed maps, above all what happens when entries come and go during a walk.
 * Random runs compare TreeMap and HashTable with std::map, taking their keys from KeySource.
 * TreeMap and HashTable let the entry under the walk be removed; DeferredTreeMap and ObjectTable
 * go on counting removed entries until the last walk is over, and DeferredTreeMap also refuses new
 * keys meanwhile. Objects whose destructors remove their own entries check that the containers can
 * be called back in the middle of a deletion.
 */
#include "core/containers/deferred_tree_map.h"
#include "core/containers/hash_table.h"
#include "core/containers/object_table.h"
#include "core/containers/tree_map.h"
#include "core/memory/block_pool.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <random>
#include <vector>

namespace Kovra
{
namespace
{
using Entries = std::vector<std::pair<u32, u32>>;

/// Random keys that often repeat and include both ends of the range.
class KeySource
{
public:
    explicit KeySource(u32 count) : mCount(count) {}

    u32 operator()()
    {
        const u32 key = static_cast<u32>(mRandom() % mCount);
        // Even numbers give keys from 0 up and odd ones keys from the top down: with a count of 8,
        // 4 becomes 2 and 5 becomes 0xFFFFFFFD. A map that compared keys as signed numbers or by
        // their difference would put them in the wrong order.
        return key % 2 ? 0xFFFFFFFF - key / 2 : key / 2;
    }

    // Public because the tests also draw from it whether to add or remove, which keeps a run on
    // one seeded sequence.
    std::mt19937 mRandom{7};

private:
    u32 mCount;
};
}

// Keeps the order of the walk, so comparing the result checks the order of the entries as well as
// their contents.
template <class Map>
static Entries ListEntries(Map &&map)
{
    Entries entries;
    for (auto &entry : map)
    {
        entries.emplace_back(entry.mKey, entry.mValue);
    }
    return entries;
}

// Counts the nodes on the longest way down: 0 for an empty tree, 1 for a lone node.
static u32 CountLevels(const TreeNode *node)
{
    return node ? 1 + std::max(CountLevels(node->mChildren[0]), CountLevels(node->mChildren[1])) : 0;
}

TEST(TreeMap, AgreesWithStandardMapAndStaysLow)
{
    // Few keys make duplicates and refused calls common, many keys make the tree deep.
    for (const u32 keyCount : {8u, 100u, 5000u})
    {
        KeySource nextKey(keyCount);
        TreeMap<u32> map;
        std::map<u32, u32> expected;
        for (u32 step = 0; step < 40000; ++step)
        {
            const u32 key = nextKey();
            if (nextKey.mRandom() % 2)
            {
                // Inserting a key that is present returns null and keeps the old value, as emplace
                // does.
                ASSERT_EQ(map.InsertTreeMapEntry(key, step) != nullptr, expected.emplace(key, step).second);
            }
            else
            {
                ASSERT_EQ(map.RemoveTreeMapEntry(key), expected.erase(key) == 1);
            }
            const u32 sought = nextKey();
            const auto found = expected.find(sought);
            const u32 *value = map.FindTreeMapEntry(sought);
            // ~0u can stand for a missing key because the stored steps stay below 40000.
            ASSERT_EQ(value ? *value : ~0u, found == expected.end() ? ~0u : found->second);
            if (step % 1000 == 0)
            {
                ASSERT_EQ(ListEntries(map), Entries(expected.begin(), expected.end()));
                // Just above the height limit of AVL trees, about 1.44 * log2(n + 2). For 100
                // entries 1.45 * log2(102) is 9.67, so 9 levels are allowed.
                ASSERT_LE(CountLevels(map.GetRoot()), 1.45 * std::log2(map.GetCount() + 2));
            }
        }
    }
}

TEST(TreeMap, WalksGoOnWhileEntriesComeAndGo)
{
    for (const bool isBalanced : {true, false})
    {
        TreeMap<u32> map(nullptr, isBalanced);
        for (u32 i = 0; i < 100; ++i)
        {
            map.InsertTreeMapEntry(0xFFFFFFFF - i * 2, i); // unbalanced: deeper than the path of a walk
        }
        // Six levels hold 63 nodes and seven hold 127, so 100 nodes need at least 7. Without
        // balancing, the falling keys form a chain.
        EXPECT_EQ(CountLevels(map.GetRoot()), isBalanced ? 7u : 100u);
        const Entries all = ListEntries(map);
        ASSERT_EQ(all.size(), 100u);
        EXPECT_TRUE(std::is_sorted(all.begin(), all.end()));
        // The keys are two apart, so this one falls in the gap below entry 50, and the walk starts
        // at the next key above it.
        auto walk = map.BeginTreeWalk(all[50].first - 1);
        const auto copy = walk;
        EXPECT_EQ((++walk)->mKey, all[51].first);
        EXPECT_EQ(copy->mKey, all[50].first);

        Entries visited;
        for (auto &entry : map)
        {
            visited.emplace_back(entry.mKey, entry.mValue);
            // Copied because entry may not be read once it has been removed.
            const u32 key = entry.mKey;
            if (visited.size() % 3 == 0)
            {
                map.RemoveTreeMapEntry(key);
                map.InsertTreeMapEntry(key - 1, 0); // behind the walk
            }
        }
        // The new keys lie below the one the walk stands on, so it yields the original entries. 33
        // were removed and 33 added, which leaves 100.
        EXPECT_EQ(visited, all);
        EXPECT_EQ(map.GetCount(), 100u);
    }
}

TEST(TreeMap, TakesNodesFromPool)
{
    // Declared before the map and so destroyed after it, since the map's nodes lie in the pool.
    // With 4 nodes to a chunk, 12 entries fill three chunks and the next one needs memory.
    BlockPool pool(4, sizeof(TreeMap<u32>::Node), PoolUse::OneThread);
    TreeMap<u32> map(&pool);
    for (u32 i = 0; i < 12; ++i)
    {
        ASSERT_NE(map.InsertTreeMapEntry(i, i), nullptr);
    }
    FailAllocationAfter(0); // for the pool's next chunk
    EXPECT_EQ(map.InsertTreeMapEntry(12, 12), nullptr);
    // Null here because key 3 is taken, not for lack of memory.
    EXPECT_EQ(map.InsertTreeMapEntry(3, 12), nullptr);
    EXPECT_EQ(ListEntries(map).size(), 12u);
    EXPECT_NE(map.InsertTreeMapEntry(12, 12), nullptr);
}

TEST(DeferredTreeMap, PutsRemovalsOffUntilTheLastWalkEnds)
{
    DeferredTreeMap<u32> map;
    for (u32 key = 0; key < 10; ++key)
    {
        *map.InsertDeferredTreeEntry(key, 0) = key * 10;
    }
    std::vector<u32> visited;
    for (auto &entry : map)
    {
        visited.push_back(entry.mKey);
        if (entry.mKey == 2)
        {
            for (auto &inner : map)
            {
                if (inner.mKey % 2)
                {
                    EXPECT_TRUE(map.RemoveDeferredTreeEntry(inner.mKey));
                    // The entry stays in the map until the walks are over, so removing it again
                    // succeeds too.
                    EXPECT_TRUE(map.RemoveDeferredTreeEntry(inner.mKey));
                }
            }
            EXPECT_TRUE(map.RemoveDeferredTreeEntry(2));
            EXPECT_FALSE(map.RemoveDeferredTreeEntry(100));
            EXPECT_EQ(map.InsertDeferredTreeEntry(100, 0), nullptr);
            // The inner walk has ended but the outer one still runs, so the six removed entries
            // are still counted and key 3 can still be found.
            EXPECT_EQ(map.GetCount(), 10u);
            EXPECT_EQ(*map.FindKeyInTreeChain(3), 30u);
        }
    }
    // The walk passes over removed entries, so 3, 5, 7 and 9 are missing; 1 and 2 had been reached
    // before their removal.
    EXPECT_EQ(visited, (std::vector<u32>{0, 1, 2, 4, 6, 8}));
    EXPECT_EQ(ListEntries(map), (Entries{{0, 0}, {4, 40}, {6, 60}, {8, 80}}));
    EXPECT_NE(map.InsertDeferredTreeEntry(3, 0), nullptr);

    for (auto &entry : map)
    {
        // Clearing also hides the entries that are still to come, so the body runs for key 0 and
        // no other.
        EXPECT_EQ(entry.mKey, 0u);
        map.ClearDeferredTreeMap();
    }
    EXPECT_TRUE(map.IsEmpty());
}

TEST(DeferredTreeMap, VisitsLowerEntriesFirstAndStopsOnRequest)
{
    DeferredTreeMap<u32> map;
    for (const u32 key : {3, 1, 2}) // 2 comes to stand above the others
    {
        map.InsertDeferredTreeEntry(key, key);
    }
    std::vector<u32> visited;
    // A visitor that returns nothing lets the visit run to its end. Both children come before
    // their parent, so 1 and 3 are visited before 2.
    EXPECT_TRUE(map.VisitDeferredTreeMap(
        [&](u32 key, u32 &)
        {
            visited.push_back(key);
            map.RemoveDeferredTreeEntry(key);
        }));
    EXPECT_EQ(visited, (std::vector<u32>{1, 3, 2}));
    EXPECT_TRUE(map.IsEmpty());

    map.InsertDeferredTreeEntry(1, 1);
    map.InsertDeferredTreeEntry(2, 2);
    u32 calls = 0;
    // The first call returns false, since 1 < 1 does not hold; that ends the visit and becomes its
    // result.
    EXPECT_FALSE(map.VisitDeferredTreeMap([&](u32, u32 &) { return ++calls < 1; }));
    EXPECT_EQ(calls, 1u);
}

namespace
{
// Enters itself in the map when it is made and removes its entry when it is destroyed, so the map
// has to outlive it.
struct Registered
{
    Registered(DeferredTreeMap<Registered *> &map, u32 key) : mMap(map), mKey(key)
    {
        mMap.InsertDeferredTreeEntry(key, this);
    }
    ~Registered() { mMap.RemoveDeferredTreeEntry(mKey); }

    DeferredTreeMap<Registered *> &mMap;
    u32 mKey;
};
}

TEST(DeferredTreeMap, DestroysObjectsThatRemoveThemselves)
{
    DeferredTreeMap<Registered *> map;
    for (u32 key = 0; key < 5; ++key)
    {
        // The map keeps the pointer to the object, and the object is deleted through the map.
        new Registered(map, key);
    }
    for (auto &entry : map)
    {
        if (entry.mKey == 1)
        {
            // The destructor calls back to remove the same entry while it is being destroyed.
            // After that a second call finds nothing to destroy, and the walk must not come upon
            // the dead object.
            EXPECT_TRUE(map.DestroyTreeMapEntry(2));
            EXPECT_FALSE(map.DestroyTreeMapEntry(2));
        }
        EXPECT_NE(entry.mValue, nullptr);
    }
    EXPECT_TRUE(map.DestroyTreeMapEntry(3));
    EXPECT_EQ(map.GetCount(), 3u);
    map.VisitDeferredTreeMap(DestroyObjectVisitor<Registered>);
    EXPECT_TRUE(map.IsEmpty());
}

TEST(DeferredTreeMap, FindsWhetherAnyObjectIsActive)
{
    struct Worker
    {
        bool IsActive()
        {
            ++mQuestions;
            return mIsActive;
        }

        bool mIsActive = false;
        u32 mQuestions = 0;
    };
    Worker workers[3];
    DeferredTreeMap<Worker *> map;
    // The visitor has to step over an entry that has no object.
    map.InsertDeferredTreeEntry(0, nullptr);
    for (u32 i = 0; i < 3; ++i)
    {
        map.InsertDeferredTreeEntry(i + 1, &workers[i]);
    }
    const auto isAnyActive = [&]
    {
        AnyObjectActiveVisitor<Worker> visitor;
        map.VisitDeferredTreeMap(visitor);
        return visitor.mIsAnyActive;
    };
    EXPECT_FALSE(isAnyActive());
    workers[2].mIsActive = true; // the lowest in the tree
    EXPECT_TRUE(isAnyActive());
    EXPECT_EQ(workers[0].mQuestions, 1u);
    EXPECT_EQ(workers[1].mQuestions, 1u);
    // In the second round worker 2 is asked before the nodes above it, and its yes ends the visit;
    // the other two keep the one question from the first round.
    EXPECT_EQ(workers[2].mQuestions, 2u);
}

TEST(DeferredTreeMap, SearchesParents)
{
    DeferredTreeMap<u32> top, middle, bottom;
    bottom.SetParentMap(&middle);
    middle.SetParentMap(&top);
    top.InsertDeferredTreeEntry(1, 10);
    top.InsertDeferredTreeEntry(2, 20);
    middle.InsertDeferredTreeEntry(2, 21);
    EXPECT_EQ(bottom.FindKeyInTreeChain(1), nullptr);
    // The second argument lets the search go on through the parents. The nearest map wins, so key
    // 2 gives 21 from the middle and not 20 from the top.
    EXPECT_EQ(*bottom.FindKeyInTreeChain(1, true), 10u);
    EXPECT_EQ(*bottom.FindKeyInTreeChain(2, true), 21u);
    EXPECT_EQ(bottom.FindKeyInTreeChain(3, true), nullptr);
}

TEST(HashTable, AgreesWithStandardMap)
{
    KeySource nextKey(300);
    HashTable<u32> table(64);
    std::map<u32, u32> expected;
    for (u32 step = 0; step < 40000; ++step)
    {
        const u32 key = nextKey();
        if (nextKey.mRandom() % 2)
        {
            ASSERT_EQ(table.InsertHashEntry(key, step) != nullptr, expected.emplace(key, step).second);
        }
        else
        {
            ASSERT_EQ(table.RemoveHashEntry(key), expected.erase(key) == 1);
        }
        const u32 sought = nextKey();
        ASSERT_EQ(table.FindHashEntry(sought) != nullptr, expected.count(sought) == 1);
    }
    for (auto &entry : table)
    {
        // at throws for a key that is not expected, and erasing it makes a second visit throw too;
        // the empty map at the end shows that no entry was left out.
        ASSERT_EQ(expected.at(entry.mKey), entry.mValue);
        expected.erase(entry.mKey);
        table.RemoveHashEntry(entry.mKey); // the one that the walk stands on
    }
    EXPECT_TRUE(expected.empty());
    EXPECT_TRUE(table.IsEmpty());
}

TEST(HashTable, WalksBucketsFromTheLatestEntry)
{
    HashTable<u32> table;
    EXPECT_TRUE(ListEntries(table).empty());
    for (const u32 key : {5, 3, 21})
    {
        table.InsertHashEntry(key, 0);
    }
    // 5 and 21 are 16 apart and share a bucket, where the later entry stands in front; the bucket
    // of 3 comes before theirs.
    EXPECT_EQ(ListEntries(table), (Entries{{3, 0}, {21, 0}, {5, 0}}));
    table.DestroyHashTable();
    EXPECT_EQ(table.FindHashEntry(5), nullptr);
    for (const u32 successes : {0, 1}) // first the buckets, then the entry
    {
        // The number says how many allocations succeed before one fails. In the second round the
        // buckets are made and the entry fails, which must leave the count at 0.
        FailAllocationAfter(successes);
        EXPECT_EQ(table.InsertHashEntry(5, 1), nullptr);
        EXPECT_EQ(table.GetCount(), 0u);
    }
    EXPECT_NE(table.InsertHashEntry(5, 1), nullptr);
}

TEST(HashTable, DeletesObjectsThatRemoveEntries)
{
    struct Owned
    {
        ~Owned()
        {
            // The own entry goes first, so the table no longer leads to this object when others
            // are deleted. Deleting key 0 can then take 16 and 32 with it, in the same bucket,
            // while the table is still busy with its own deletions.
            mTable.RemoveHashEntry(mKey);
            if (const auto *other = mTable.FindHashEntry(mKey + 16))
            {
                delete *other;
            }
        }
        HashTable<Owned *> &mTable;
        u32 mKey;
    };
    HashTable<Owned *> table;
    for (u32 key = 0; key < 40; ++key)
    {
        table.InsertHashEntry(key, new Owned{table, key});
    }
    table.DeleteHashTableValues();
    EXPECT_TRUE(table.IsEmpty());
}

TEST(ObjectTable, WalksWhileObjectsComeAndGo)
{
    u32 objects[12] = {}; // how often each was visited
    ObjectTable<u32> table(4);
    for (u32 id = 0; id < 8; ++id)
    {
        EXPECT_TRUE(table.InsertHashTableEntry(id, &objects[id]));
        EXPECT_FALSE(table.InsertHashTableEntry(id, &objects[id]));
    }
    for (u32 *object : table)
    {
        // The counters serve as the objects, so the position in the array gives the id.
        const u32 id = static_cast<u32>(object - objects);
        ++*object;
        if (id < 8)
        {
            // Its neighbour in the bucket, itself, and a new one.
            table.RemoveHashTableEntry((id + 4) % 8, &objects[(id + 4) % 8]);
            EXPECT_TRUE(table.RemoveHashTableEntry(id, object));
            EXPECT_FALSE(table.RemoveHashTableEntry(id, object));
            EXPECT_EQ(table.FindHashTableEntry(id), nullptr);
            EXPECT_TRUE(table.InsertHashTableEntry(8 + id % 4, &objects[8 + id % 4]));
            // Removed entries stay counted during the walk, so the count does not fall below the
            // first 8.
            EXPECT_GE(table.GetCount(), 8u);
        }
    }
    for (u32 id = 0; id < 4; ++id)
    {
        // Whichever of two neighbours is met first removes the other: of ids 1 and 5 one is
        // visited and the other is skipped.
        EXPECT_EQ(objects[id] + objects[id + 4], 1u);
    }
    EXPECT_EQ(table.GetCount(), 4u);
    // The id is there, but a removal needs the matching object as well.
    EXPECT_FALSE(table.RemoveHashTableEntry(8, &objects[9]));

    // An id that is free again during the walk can be given again.
    for (u32 *object : table)
    {
        const u32 id = static_cast<u32>(object - objects);
        table.RemoveHashTableEntry(id, object);
        EXPECT_TRUE(table.InsertHashTableEntry(id, object));
    }
    EXPECT_EQ(table.GetCount(), 4u);
    for ([[maybe_unused]] u32 *object : table)
    {
        table.EmptyHashTable();
    }
    EXPECT_EQ(table.GetCount(), 0u);
}
}
