/*
 * Times the program's containers and block pool against their standard counterparts, doing the
 * same work with both. For maps and pools, MakeOperations prepares a fixed random list outside the
 * measured time, and a runner feeds it to either side through small callables. The array runs and
 * the walk over a tree have loops of their own. Compare takes both sides in turn and reports the
 * fastest run of each.
 */
#include "bench.h"

#include "core/containers/dynamic_array.h"
#include "core/containers/hash_table.h"
#include "core/containers/tree_map.h"
#include "core/memory/block_pool.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <random>
#include <unordered_map>
#include <vector>

namespace Kovra
{
static constexpr u32 kOperations = 1000000;

namespace
{
struct Operation
{
    u32 mKind; // below 8 a look-up, 8 to 11 an insertion, from 12 on a removal
    u32 mKey;
};
}

/// Runs the two in turn, so that other work on the machine slows both.
template <class Ours, class Theirs>
static void Compare(const char *name, u32 runs, f64 target, Ours &&ours, Theirs &&theirs)
{
    // Larger than any real run, so that the first measurement replaces it. The minimum is kept
    // because disturbances can only make a run slower.
    f64 ourTime = 1e30;
    f64 theirTime = 1e30;
    for (u32 run = 0; run < runs; ++run)
    {
        ourTime = std::min(ourTime, MeasureSeconds(1, ours));
        theirTime = std::min(theirTime, MeasureSeconds(1, theirs));
    }
    ReportBenchmark(name, ourTime, theirTime, target);
}

// Half of the operations are look-ups, a quarter insertions and a quarter removals, so a map soon
// holds about half of the keys. The multiplier is odd, so different numbers stay different keys
// after the product wraps at 32 bits: 1 becomes 2654435761 and 2 becomes 1013904226.
static std::vector<Operation> MakeOperations(u32 keyCount)
{
    // The standard fixes the numbers that this generator gives for a seed, so each run gets the
    // same list.
    std::mt19937 random(1);
    std::vector<Operation> operations(kOperations);
    for (Operation &operation : operations)
    {
        // Multiplying spreads the keys as hashes of names are spread.
        operation = {static_cast<u32>(random() % 16), static_cast<u32>(random() % keyCount) * 2654435761u};
    }
    return operations;
}

// The callables are template parameters, so that calling them need not cost an indirect call. The
// values found are added up to give the look-ups a result that is used.
template <class Find, class Insert, class Remove>
static void RunOperations(const std::vector<Operation> &operations, Find &&find, Insert &&insert, Remove &&remove)
{
    u64 sum = 0;
    for (const Operation &operation : operations)
    {
        if (operation.mKind < 8)
        {
            sum += find(operation.mKey);
        }
        else if (operation.mKind < 12)
        {
            insert(operation.mKey);
        }
        else
        {
            remove(operation.mKey);
        }
    }
    KeepResult(sum);
}

// The map is made in here, so building and destroying it count towards the time, as they do for
// our containers. A missing key adds 0 to the sum, and emplace leaves a key that is already there
// as it is.
template <class Map>
static void RunStandardMap(const std::vector<Operation> &operations)
{
    Map map;
    const auto find = [&](u32 key)
    {
        const auto found = map.find(key);
        return found == map.end() ? 0 : found->second;
    };
    RunOperations(
        operations, find, [&](u32 key) { map.emplace(key, key); }, [&](u32 key) { map.erase(key); });
}

static void RunHashTable(const std::vector<Operation> &operations, u32 keyCount)
{
    HashTable<u64> table(keyCount);
    const auto find = [&](u32 key)
    {
        // A missing key gives a null pointer, which counts as 0, just as in RunStandardMap.
        const u64 *value = table.FindHashEntry(key);
        return value ? *value : 0;
    };
    RunOperations(
        operations,
        find,
        [&](u32 key) { table.InsertHashEntry(key, key); },
        [&](u32 key) { table.RemoveHashEntry(key); });
}

static void RunTreeMap(const std::vector<Operation> &operations)
{
    TreeMap<u64> map;
    const auto find = [&](u32 key)
    {
        const u64 *value = map.FindTreeMapEntry(key);
        return value ? *value : 0;
    };
    RunOperations(
        operations,
        find,
        [&](u32 key) { map.InsertTreeMapEntry(key, key); },
        [&](u32 key) { map.RemoveTreeMapEntry(key); });
}

static void CompareMaps(u32 keyCount, const char *hashName, const char *treeName)
{
    const std::vector<Operation> operations = MakeOperations(keyCount);
    Compare(
        hashName,
        7,
        1,
        [&] { RunHashTable(operations, keyCount); },
        [&] { RunStandardMap<std::unordered_map<u32, u64>>(operations); });
    Compare(
        treeName, 7, 1, [&] { RunTreeMap(operations); }, [&] { RunStandardMap<std::map<u32, u64>>(operations); });
}

// Fills both trees once, outside the measured time, and then times the walks alone. The operations
// serve as pairs of key and value here: each is inserted, whatever its kind. A million draws from
// 65536 keys leave hardly one of them out.
static void CompareTreeWalks()
{
    TreeMap<u64> map;
    std::map<u32, u64> standard;
    for (const Operation &operation : MakeOperations(1 << 16))
    {
        map.InsertTreeMapEntry(operation.mKey, operation.mKind);
        standard.emplace(operation.mKey, operation.mKind);
    }
    const auto ours = [&]
    {
        u64 sum = 0;
        for (auto &entry : map)
        {
            sum += entry.mValue;
        }
        KeepResult(sum);
    };
    const auto theirs = [&]
    {
        u64 sum = 0;
        for (auto &entry : standard)
        {
            sum += entry.second;
        }
        KeepResult(sum);
    };
    Compare("TreeMap, walk over 65536 entries", 20, 1, ours, theirs);
}

static constexpr u32 kRounds = 1000;
static constexpr u32 kChanged = 20;

// A list that is made anew each frame: filled and read, changed in the middle, read to the end.
[[gnu::noinline]] static void RunDynamicArray()
{
    DynamicArray<u32> array;
    u64 sum = 0;
    // Rounds start at 400 elements, because the changes below reach position 19 * 20 = 380. The
    // 600 rounds append 419,700 elements altogether.
    for (u32 round = kChanged * 20; round < kRounds; ++round)
    {
        array.TruncateArray(0);
        for (u32 i = 0; i < round; ++i)
        {
            array.GrowAndAppend(i * round);
            sum += array[i / 2];
        }
        // Each pass inserts one element and removes one, so the length stays the same when growing
        // succeeds. The last pass inserts at 380 and removes at 190, which moves the elements
        // behind both places.
        for (u32 i = 0; i < kChanged; ++i)
        {
            (void)(array.GrowArray() && array.InsertArrayElement(i * 20, i));
            array.RemoveArrayElements(i * 10);
        }
        for (const u32 element : array)
        {
            sum += element;
        }
    }
    KeepResult(sum);
}

[[gnu::noinline]] static void RunVector()
{
    std::vector<u32> array;
    u64 sum = 0;
    for (u32 round = kChanged * 20; round < kRounds; ++round)
    {
        // Clearing keeps the memory of the vector, so later rounds seldom allocate.
        array.clear();
        for (u32 i = 0; i < round; ++i)
        {
            array.push_back(i * round);
            sum += array[i / 2];
        }
        for (u32 i = 0; i < kChanged; ++i)
        {
            // Must make the same changes at the same positions as RunDynamicArray, or the
            // comparison means nothing.
            array.insert(array.begin() + i * 20, i);
            array.erase(array.begin() + i * 10);
        }
        for (const u32 element : array)
        {
            sum += element;
        }
    }
    KeepResult(sum);
}

// Each operation toggles a slot: a full one is freed, an empty one filled. Blocks are thus given
// back in an order unrelated to that of their allocation. The kind of the operation is ignored.
template <class Allocate, class Free>
static void RunAllocator(const std::vector<Operation> &operations, u32 slotCount, Allocate &&allocate, Free &&free)
{
    std::vector<void *> slots(slotCount);
    for (const Operation &operation : operations)
    {
        // The slot counts in use are powers of two and the multiplier of the keys is odd, so each
        // slot can be reached. With 256 slots, key 2654435761 falls into slot 177.
        void *&slot = slots[operation.mKey % slotCount];
        if (slot)
        {
            free(slot);
            slot = nullptr;
        }
        else
        {
            // The key is written into the new block so that its memory is really touched. A block
            // must therefore hold at least 4 bytes.
            slot = allocate();
            *static_cast<u32 *>(slot) = operation.mKey;
        }
    }
    // Gives back what is left. Empty slots are passed as well, so the callable must accept null,
    // as std::free does.
    for (void *slot : slots)
    {
        free(slot);
    }
}

static void ComparePools(PoolUse use, u32 slotCount, const char *name, f64 target)
{
    const std::vector<Operation> operations = MakeOperations(slotCount);
    const auto ours = [&]
    {
        // The pool lives for one run, so making and destroying it is part of the time. Its records
        // have 24 bytes, the same as those from malloc below.
        BlockPool pool(500, 24, use);
        RunAllocator(
            operations,
            slotCount,
            [&] { return pool.BlockPoolAllocate(); },
            [&](void *item) { pool.BlockPoolFree(item); });
    };
    const auto theirs = [&]
    {
        RunAllocator(
            operations, slotCount, [] { return std::malloc(24); }, [](void *item) { std::free(item); });
    };
    Compare(name, 10, target, ours, theirs);
}

void Bench_containers()
{
    // A tie, since both compile to the same loops: measurements differ by a few percent either way.
    Compare("DynamicArray, a million operations", 200, 1.05, RunDynamicArray, RunVector);
    // The small count and the large one do the same number of operations, so the difference
    // between them comes from the size of the map.
    CompareMaps(1 << 10, "HashTable, 1024 keys", "TreeMap, 1024 keys");
    CompareMaps(1 << 18, "HashTable, 262144 keys", "TreeMap, 262144 keys");
    CompareTreeWalks();
    ComparePools(PoolUse::OneThread, 1 << 8, "BlockPool, one thread, 256 records", 1);
    ComparePools(PoolUse::OneThread, 1 << 16, "BlockPool, one thread, 65536 records", 1);
    ComparePools(PoolUse::AnyThread, 1 << 8, "BlockPool, any thread, 256 records", 2.5);
    ComparePools(PoolUse::AnyThread, 1 << 16, "BlockPool, any thread, 65536 records", 2.5);
}
}
