#pragma once

// All walls and objects that a line crosses, the nearest first. Each crossing has a weight: the share that it stops of
// whatever passes along the line. The list ends at the crossing where the weights add up to 1.
//
//     struct SoundLine final : LineHitList { f32 MaterialWeight(NameHash) const override { return 0; } ... };
//     SoundLine line;
//     RunMultiHitLineQuery(query, line);
//     for (const RayHit &hit : line.GetHits()) ...
//
// Main thread.

#include "physics/collision/ray_query.h"

namespace Kovra
{
class CollidableObject;

class LineHitList
{
public:
    static constexpr u32 kMostHits = 12;

    // Weights of a crossing, 0 to 1.
    virtual f32 EntityHitWeight(const RayHit &, u16) const { return 1; }
    virtual f32 MaterialWeight(NameHash) const { return 1; }
    // Maximum number of crossings that are listed.
    virtual u32 Capacity() const { return kMostHits; } // of the static world
    virtual u32 EntityHitLimit() const { return kMostHits; }

    Span<const RayHit> GetHits() const { return {mHits, mCount}; }
    /// Distance beyond which nothing is listed.
    f32 GetReach() const { return mReach; }

protected:
    ~LineHitList() = default;

private:
    friend void RunMultiHitLineQuery(const RayQuery &query, LineHitList &list);

    void CollectWorldHits(const RayQuery &query);
    void AddHit(const RayHit &hit, f32 weight);

    RayHit mHits[kMostHits];
    f32 mWeights[kMostHits] = {};
    u32 mCount = 0;
    f32 mReach = 0;
};

/// The direction must be a unit vector.
void RunMultiHitLineQuery(const RayQuery &query, LineHitList &list);
}
