#include "bench.h"

#include "core/containers/dynamic_array.h"
#include "core/containers/hash_table.h"
#include "core/containers/tree_map.h"
#include "core/memory/block_pool.h"

#include <cstdlib>
#include <map>
#include <random>
#include <unordered_map>
#include <vector>

namespace Kovra
{
static constexpr u32 kOperations = 1000000;
static constexpr u32 kRuns = 7;

namespace
{
struct Operation
{
    u32 mKind; // below 8 a look-up, 8 to 11 an insertion, from 12 on a removal
    u32 mKey;
};
}

static std::vector<Operation> MakeOperations(u32 keyCount)
{
    std::mt19937 random(1);
    std::vector<Operation> operations(kOperations);
    for (Operation &operation : operations)
    {
        // Multiplying spreads the keys as hashes of names are spread.
        operation = {static_cast<u32>(random() % 16), static_cast<u32>(random() % keyCount) * 2654435761u};
    }
    return operations;
}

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

template <class Map>
static f64 MeasureStandardMap(const std::vector<Operation> &operations)
{
    return MeasureSeconds(kRuns,
                          [&]
                          {
                              Map map;
                              RunOperations(
                                  operations,
                                  [&](u32 key)
                                  {
                                      const auto found = map.find(key);
                                      return found == map.end() ? 0 : found->second;
                                  },
                                  [&](u32 key) { map.emplace(key, key); },
                                  [&](u32 key) { map.erase(key); });
                          });
}

static void CompareMaps(u32 keyCount, const char *hashName, const char *treeName)
{
    const std::vector<Operation> operations = MakeOperations(keyCount);
    const f64 hashTime = MeasureSeconds(kRuns,
                                        [&]
                                        {
                                            HashTable<u64> table(keyCount);
                                            RunOperations(
                                                operations,
                                                [&](u32 key)
                                                {
                                                    const u64 *value = table.FindHashEntry(key);
                                                    return value ? *value : 0;
                                                },
                                                [&](u32 key) { table.InsertHashEntry(key, key); },
                                                [&](u32 key) { table.RemoveHashEntry(key); });
                                        });
    ReportBenchmark(hashName, hashTime, MeasureStandardMap<std::unordered_map<u32, u64>>(operations), 1);

    const f64 treeTime = MeasureSeconds(kRuns,
                                        [&]
                                        {
                                            TreeMap<u64> map;
                                            RunOperations(
                                                operations,
                                                [&](u32 key)
                                                {
                                                    const u64 *value = map.FindTreeMapEntry(key);
                                                    return value ? *value : 0;
                                                },
                                                [&](u32 key) { map.InsertTreeMapEntry(key, key); },
                                                [&](u32 key) { map.RemoveTreeMapEntry(key); });
                                        });
    ReportBenchmark(treeName, treeTime, MeasureStandardMap<std::map<u32, u64>>(operations), 1);
}

static void CompareTreeWalks()
{
    TreeMap<u64> map;
    std::map<u32, u64> standard;
    for (const Operation &operation : MakeOperations(1 << 16))
    {
        map.InsertTreeMapEntry(operation.mKey, operation.mKind);
        standard.emplace(operation.mKey, operation.mKind);
    }
    u64 sum = 0;
    const f64 ours = MeasureSeconds(kRuns,
                                    [&]
                                    {
                                        for (auto &entry : map)
                                        {
                                            sum += entry.mValue;
                                        }
                                    });
    const f64 theirs = MeasureSeconds(kRuns,
                                      [&]
                                      {
                                          for (auto &entry : standard)
                                          {
                                              sum += entry.second;
                                          }
                                      });
    KeepResult(sum);
    ReportBenchmark("TreeMap, walk over 65536", ours, theirs, 1);
}

static void CompareArrays()
{
    const std::vector<Operation> operations = MakeOperations(1 << 16);
    const f64 ours = MeasureSeconds(kRuns,
                                    [&]
                                    {
                                        DynamicArray<u32> array;
                                        u64 sum = 0;
                                        for (const Operation &operation : operations)
                                        {
                                            if (operation.mKind < 8 && !array.IsEmpty())
                                            {
                                                sum += array[operation.mKey % array.GetCount()];
                                            }
                                            else if (operation.mKind < 15)
                                            {
                                                (void)(array.GrowArray() && array.AppendToArray(operation.mKey));
                                            }
                                            else if (!array.IsEmpty())
                                            {
                                                array.TruncateArray(array.GetCount() - 1);
                                            }
                                        }
                                        KeepResult(sum);
                                    });
    const f64 theirs = MeasureSeconds(kRuns,
                                      [&]
                                      {
                                          std::vector<u32> array;
                                          u64 sum = 0;
                                          for (const Operation &operation : operations)
                                          {
                                              if (operation.mKind < 8 && !array.empty())
                                              {
                                                  sum += array[operation.mKey % array.size()];
                                              }
                                              else if (operation.mKind < 15)
                                              {
                                                  array.push_back(operation.mKey);
                                              }
                                              else if (!array.empty())
                                              {
                                                  array.pop_back();
                                              }
                                          }
                                          KeepResult(sum);
                                      });
    ReportBenchmark("DynamicArray, mixed", ours, theirs, 1);
}

template <class Allocate, class Free>
static f64 MeasureAllocator(const std::vector<Operation> &operations, u32 slotCount, Allocate &&allocate, Free &&free)
{
    std::vector<void *> slots(slotCount);
    return MeasureSeconds(kRuns,
                          [&]
                          {
                              for (const Operation &operation : operations)
                              {
                                  void *&slot = slots[operation.mKey % slotCount];
                                  if (slot)
                                  {
                                      free(slot);
                                      slot = nullptr;
                                  }
                                  else
                                  {
                                      slot = allocate();
                                      *static_cast<u32 *>(slot) = operation.mKey;
                                  }
                              }
                              for (void *&slot : slots)
                              {
                                  free(slot);
                                  slot = nullptr;
                              }
                          });
}

static void ComparePools(u32 slotCount, const char *freeName, const char *lockedName)
{
    const std::vector<Operation> operations = MakeOperations(slotCount);
    const f64 theirs = MeasureAllocator(
        operations, slotCount, [] { return std::malloc(24); }, [](void *item) { std::free(item); });
    const auto measurePool = [&](PoolUse use)
    {
        BlockPool pool(500, 24, use);
        return MeasureAllocator(
            operations,
            slotCount,
            [&] { return pool.BlockPoolAllocate(); },
            [&](void *item) { pool.BlockPoolFree(item); });
    };
    ReportBenchmark(freeName, measurePool(PoolUse::OneThread), theirs, 1);
    ReportBenchmark(lockedName, measurePool(PoolUse::AnyThread), theirs, 2.5);
}

void Bench_containers()
{
    CompareMaps(1 << 10, "HashTable, 1024 keys", "TreeMap, 1024 keys");
    CompareMaps(1 << 18, "HashTable, 262144 keys", "TreeMap, 262144 keys");
    CompareTreeWalks();
    CompareArrays();
    ComparePools(1 << 8, "BlockPool, one thread, 256 records", "BlockPool, any thread, 256 records");
    ComparePools(1 << 16, "BlockPool, one thread, 65536 records", "BlockPool, any thread, 65536 records");
}
}
