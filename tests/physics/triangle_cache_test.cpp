/*
 * Checks the cache of world triangles around a box, the contacts made from its outlines, and the
 * table that keeps one record for each pair of bodies. The cache tests load a small static world,
 * refresh a cache for some bounds and compare its contents with measured distances or with numbers
 * worked out by hand. The pair test drives the table next to a std::map that follows the same
 * rules. Y points down here, so a smaller y is higher.
 */
#include "physics/collision/triangle_cache.h"

#include "physics/collision/contacts.h"
#include "physics/collision/pair_table.h"
#include "shape_distance.h"
#include "test_world.h"

#include <map>
#include <set>

namespace Kovra
{
// The set drops duplicates, so a triangle that was cached twice makes its size fall short of the
// cache's count.
static std::set<u32> GetTriangles(const TriangleCache &cache)
{
    std::set<u32> triangles;
    for (const CachedTriangle &triangle : cache.mTriangles)
    {
        triangles.insert(triangle.mTriangle);
    }
    EXPECT_EQ(triangles.size(), cache.mTriangles.GetCount());
    return triangles;
}

TEST(TriangleCache, HoldsWhatMeetsTheBox)
{
    RandomState random;
    Triangles triangles;
    for (u32 i = 0; i < 400; ++i)
    {
        triangles.push_back({MakeRandomTriangle(random, 10, 1.5f),
                             i % 3 + 1,
                             u16(i % 5 == 0   ? 4
                                 : i % 5 == 1 ? 2
                                              : 0)});
    }
    LoadTestWorld(triangles);
    TriangleCache cache;
    for (u32 i = 0; i < 600; ++i)
    {
        SetCacheSurfaceMask(cache, i % 2 ? 4 : 2);
        // Halving i first lets each surface meet both masks. Surface 0 stands for no filter by
        // surface.
        cache.mSurface = i / 2 % 4;
        const OrientedBox box{
            {RandomFloatInRange(random, 0, 3), 1, 2}, RandomUnitVector(random) * RandomFloatInRange(random, 0, 10), {}};
        ASSERT_TRUE(RefreshTriangleCache(cache, GetOrientedBoxBounds(box), 0));
        const std::set<u32> cached = GetTriangles(cache);
        for (u32 quad = 0; quad < GetStaticWorld().mQuads.GetCount(); ++quad)
        {
            const StaticQuad &source = GetStaticWorld().mQuads[quad];
            const f64 distance = GetShapeDistance(TestShape::FromBody(BodyShapeKind::Box, box),
                                                  TestShape::FromTriangle(GetStaticTriangle(2 * quad)));
            const bool counts =
                !(source.mFlags & cache.mExcludeMask) && (!cache.mSurface || source.mSurface == cache.mSurface);
            // Only one side is loose: a cached triangle may be up to 0.01 away, but one that
            // touches the box and passes both filters has to be there.
            ASSERT_TRUE(cached.count(2 * quad) ? counts && distance < 0.01 : !counts || distance > 0) << distance;
        }
        // The next box may lie within the range cached for this one, and then the refresh would
        // return false.
        EmptyTriangleCache(cache);
    }
}

TEST(TriangleCache, IsFilledOnlyWhenTheBoxLeavesIt)
{
    Triangles triangles;
    AddFloor(triangles, {-10, 0, -10}, 20, 1);
    AddBox(triangles, {{2, 4}, {-1, 1}, {-3, 3}});
    LoadTestWorld(triangles);
    TriangleCache cache;
    const Bounds box{{1, 2.5f}, {-1.5f, 0.1f}, {-1, 1}};
    EXPECT_TRUE(RefreshTriangleCache(cache, box, 0.1f));
    EXPECT_FALSE(RefreshTriangleCache(cache, box, 0.1f));
    // A margin of 0.1 puts the cached range's lower x at 1 - 0.1 = 0.9, so 0.95 is still covered
    // and 0.8 on the next line is not.
    EXPECT_FALSE(RefreshTriangleCache(cache, {{0.95f, 2.5f}, {-1.5f, 0.1f}, {-1, 1}}, 0.1f));
    EXPECT_TRUE(RefreshTriangleCache(cache, {{0.8f, 2.5f}, {-1.5f, 0.1f}, {-1, 1}}, 0.1f));
    const u32 count = cache.mTriangles.GetCount();
    EXPECT_GT(count, 0u);
    // The block's upper edge, once, though two sides have it; its corners are out of reach. Squares of the floor go on.
    ASSERT_EQ(cache.mEdges.GetCount(), 1u);
    EXPECT_EQ(cache.mEdges[0].mEnds[0].y, -1);
    EXPECT_TRUE(cache.mCorners.IsEmpty());

    // Bounds that are too long or not a number are refused, and the triangles from the last good
    // refresh stay.
    for (const f32 size : {258.0f, f32(NAN)})
    {
        EXPECT_FALSE(RefreshTriangleCache(cache, {{0, size}, {0, 1}, {0, 1}}, 0.1f));
        EXPECT_EQ(cache.mTriangles.GetCount(), count);
    }
    // Setting the mask it already has keeps the contents; another mask empties the cache, as the
    // old triangles were chosen by the old one.
    SetCacheSurfaceMask(cache, cache.mExcludeMask);
    EXPECT_EQ(cache.mTriangles.GetCount(), count);
    SetCacheSurfaceMask(cache, 3);
    EXPECT_EQ(cache.mTriangles.GetCount(), 0u);
    cache.mHasOutlines = false;
    EXPECT_TRUE(RefreshTriangleCache(cache, box, 0.1f));
    EXPECT_TRUE(cache.mEdges.IsEmpty() && !cache.mTriangles.IsEmpty());
    ResetTriangleCache(cache);
    EXPECT_TRUE(cache.mHasOutlines && cache.mExcludeMask == 4);
}

TEST(TriangleCache, EdgesOfABoxRestOnEdgesOfTheWorld)
{
    // A ridge along z, and a box that lies across it with one edge down, turned by 45 degrees.
    Triangles triangles;
    AddBox(triangles, {{-0.1f, 0.1f}, {0, 5}, {-10, 10}});
    LoadTestWorld(triangles);
    TriangleCache cache;
    ASSERT_TRUE(RefreshTriangleCache(cache, {{-3, 3}, {-3, 3}, {-3, 3}}, 0));
    const f32 root = std::sqrt(0.5f);
    const AxisRows turned{{{1, 0, 0, 0}, {0, root, root, 0}, {0, -root, root, 0}}};
    // The half diagonal of the turned square is √2, so the lower edge lies at y = 0.05, that is
    // 0.05 below the ridge's top at 0. It runs along x and crosses the ridge's edges at x = -0.1
    // and 0.1.
    const OrientedBox box{{2, 1, 1}, {0, -std::sqrt(2.0f) + 0.05f, 0}, turned};
    ContactList found;
    const ContactPoint *contacts = found.mContacts;
    AddEdgeContacts(box, cache, found);
    ASSERT_EQ(found.mCount, 2u); // both edges of the ridge
    for (u32 i = 0; i < 2; ++i)
    {
        EXPECT_NEAR(std::fabs(contacts[i].mPoint.x), 0.1f, 1e-4f);
        EXPECT_NEAR(contacts[i].mPoint.y, 0.05f, 1e-4f);
        EXPECT_NEAR(contacts[i].mDepth, 0.05f, 1e-4f);
        EXPECT_NEAR(contacts[i].mNormal.y, -1, 1e-4f);
    }
    OrientedBox above = box;
    // Raised by 0.06, the lower edge is at y = -0.01, just clear of the ridge.
    above.mCentre.y -= 0.06f;
    found.mCount = 0;
    AddEdgeContacts(above, cache, found);
    EXPECT_EQ(found.mCount, 0u);
}

TEST(PairTable, KeepsPairsThatAreSeen)
{
    PairTable<u32> pairs;
    std::map<std::pair<BodyId, BodyId>, std::pair<u32, u32 *>> expected; // step and record
    RandomState random;
    for (u32 step = 1; step < 40; ++step)
    {
        for (u32 i = 0; i < 300; ++i)
        {
            // Numbers that a key of 32 bits would confuse.
            const BodyId a = RandomIntInRange(random, 0, 20) * 65536, b = RandomIntInRange(random, 1, 40);
            // The braces matter: this form of std::minmax returns values, while the one with two
            // arguments would return references.
            const std::pair<BodyId, BodyId> key = std::minmax({a, b});
            bool isNew;
            u32 *record = i % 2 ? pairs.FindOrAddPair(a, b, step, isNew) : pairs.FindOrAddPair(b, a, step, isNew);
            ASSERT_TRUE(record);
            ASSERT_EQ(isNew, expected.count(key) == 0);
            if (isNew)
            {
                *record = u32(key.first + key.second);
            }
            ASSERT_EQ(*record, u32(key.first + key.second));
            // A record must stay at its address while other pairs are added and removed, since
            // callers hold on to the pointer.
            ASSERT_TRUE(isNew || expected[key].second == record);
            expected[key] = {step, record};
        }
        // Pairs not looked up in this very step go, so the map drops the entries whose step is
        // older.
        pairs.RemoveStalePairs(step);
        std::erase_if(expected, [step](const auto &entry) { return entry.second.first != step; });
        ASSERT_EQ(pairs.GetCount(), expected.size());
    }
    EXPECT_GT(pairs.GetCount(), 100u);
    pairs.FreeAllPairs();
    EXPECT_EQ(pairs.GetCount(), 0u);
}
}
