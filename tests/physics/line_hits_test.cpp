/*
 * Checks which hits a line lists when each wall or object it crosses uses up part of it. Thin
 * walls and registered balls stand along z, and the same query runs with different weights. Hits
 * come in order of distance, and the one that brings the sum of weights to 1 is still listed as
 * the last.
 */
#include "physics/collision/line_hits.h"

#include "physics/collision/object_tree.h"
#include "tests/physics/test_world.h"

namespace Kovra
{
namespace
{
/// A line of which each wall and object stops this much.
struct WeighedLine final : LineHitList
{
    explicit WeighedLine(f32 weight) : mWeight(weight) {}
    f32 EntityHitWeight(const RayHit &, u16) const override { return mWeight; }
    f32 MaterialWeight(NameHash) const override { return mWeight; }
    const f32 mWeight;
};

struct Ball final : CollidableObject
{
    // Registers itself for as long as it lives, so a ball must outlast the queries that may reach
    // it.
    explicit Ball(EntityId id) : mId(id) { AddCollidableObject(this); }
    ~Ball() { RemoveCollidableObject(this); }
    EntityId GetRayEntity() const override { return mId; }
    u16 GetRayKind() const override { return 7; }
    Bounds GetRayBounds() const override { return {{-1, 1}, {-1, 1}, {f32(mId) - 1, f32(mId) + 1}}; }
    bool RayTest(const RayQuery &query, RayHit &hit) override
    {
        const f32 distance = f32(mId) - query.mStart.z;
        // Answers only if it beats the distance already in the hit, and leaves the hit alone
        // otherwise.
        const bool isNearer = distance < hit.mDistance;
        hit.mDistance = isNearer ? distance : hit.mDistance;
        return isNearer;
    }
    const EntityId mId; // and how far away it is
};
}

TEST(LineHits, ListWhatALineCrossesUntilNothingPasses)
{
    Triangles walls;
    // The walls at 20 and 20.005 are so close that they count as one hit.
    for (const f32 z : {10.0f, 20.0f, 20.005f, 30.0f})
    {
        AddBox(walls, {{-5, 5}, {-5, 5}, {z, z + 0.002f}});
    }
    LoadTestWorld(walls);
    const Ball near(5), between(25), behind(35);
    RayQuery query;
    query.mLength = 40;
    struct Row
    {
        f32 mWeight;
        EntityId mIgnored;
        std::vector<f32> mDistances;
    };
    // At 0.4 with ball 5 ignored, the sum runs 0.4, 0.8, 1.2 and the line ends at 25. Had the wall
    // at 20.005 counted by itself, it would have ended there.
    for (const Row &row : {Row{0, kNoEntity, {5, 10, 20, 25, 30, 35}},
                           Row{0, 25, {5, 10, 20, 30, 35}},
                           Row{0.5f, kNoEntity, {5, 10}},
                           Row{0.4f, 5, {10, 20, 25}},
                           Row{1, kNoEntity, {5}}})
    {
        WeighedLine line(row.mWeight);
        query.mIgnoredEntity = row.mIgnored;
        RunMultiHitLineQuery(query, line);
        ASSERT_EQ(line.GetHits().mCount, row.mDistances.size()) << row.mWeight;
        for (u32 i = 0; i < line.GetHits().mCount; ++i)
        {
            EXPECT_NEAR(line.GetHits()[i].mDistance, row.mDistances[i], 0.001f) << row.mWeight;
        }
    }
    FreeStaticCollisionQuads();
}
}
