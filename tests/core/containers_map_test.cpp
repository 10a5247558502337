#include "core/containers/deferred_tree_map.h"
#include "core/containers/hash_table.h"
#include "core/containers/tree_map.h"

#include <gtest/gtest.h>

#include <cmath>
#include <iterator>
#include <map>
#include <random>
#include <vector>

namespace Kovra
{
namespace
{
using Entries = std::vector<std::pair<u32, u32>>;

/// Keys that meet often, with both ends of the range among them.
class KeySource
{
public:
    explicit KeySource(u32 count) : mCount(count) {}

    u32 operator()()
    {
        const u32 key = static_cast<u32>(mRandom() % mCount);
        return key % 2 ? 0xFFFFFFFF - key / 2 : key / 2;
    }

    std::mt19937 mRandom{7};

private:
    u32 mCount;
};
}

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

static u32 CountLevels(const TreeNode *node)
{
    return node ? 1 + std::max(CountLevels(node->mChildren[0]), CountLevels(node->mChildren[1])) : 0;
}

TEST(TreeMap, AgreesWithStandardMapAndStaysLow)
{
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
                ASSERT_EQ(map.InsertTreeMapEntry(key, step) != nullptr, expected.emplace(key, step).second);
            }
            else
            {
                ASSERT_EQ(map.RemoveTreeMapEntry(key), expected.erase(key) == 1);
            }
            const u32 sought = nextKey();
            const auto found = expected.find(sought);
            const u32 *value = map.FindTreeMapEntry(sought);
            ASSERT_EQ(value ? *value : ~0u, found == expected.end() ? ~0u : found->second);
            if (step % 1000 == 0)
            {
                ASSERT_EQ(ListEntries(map), Entries(expected.begin(), expected.end()));
                ASSERT_LE(CountLevels(map.GetRoot()), 1.45 * std::log2(map.GetCount() + 2));
            }
        }
    }
}
}
