#include "physics/collision/line_hits.h"

#include "physics/collision/ray_cast.h"

#include <algorithm>

namespace Kovra
{
void LineHitList::AddHit(const RayHit &hit, f32 weight)
{
    if (mCount == kMostHits)
    {
        return;
    }
    u32 place = mCount++;
    for (; place > 0 && mHits[place - 1].mDistance > hit.mDistance; --place)
    {
        mHits[place] = mHits[place - 1];
        mWeights[place] = mWeights[place - 1];
    }
    mHits[place] = hit;
    mWeights[place] = weight;
    f32 sum = 0;
    for (u32 i = 0; i < mCount; ++i)
    {
        sum += mWeights[i];
        if (sum >= 1)
        {
            mCount = i + 1;
            mReach = mHits[i].mDistance;
        }
    }
}

/// A surface that the line meets twice within a centimetre counts once.
void LineHitList::CollectWorldHits(const RayQuery &query)
{
    constexpr f32 kSameSurface = 0.01f;
    const u32 most = std::min(Capacity(), kMostHits - 1); // things need some room too
    RayQuery rest = query;
    RayHit hit;
    while (mCount < most && rest.mLength > 0 && RayTestStaticWorld(rest, hit))
    {
        const f32 passed = query.mLength - rest.mLength;
        hit.mDistance += passed;
        const bool isLast = mCount == kMostHits - 2; // nobody looks behind so many
        AddHit(hit, isLast ? 1 : MaterialWeight(hit.mSurface));
        rest.mStart = query.mStart + query.mDirection * (hit.mDistance + kSameSurface);
        rest.mLength = query.mLength - hit.mDistance - kSameSurface;
        if (mReach < query.mLength)
        {
            return; // nothing passes any more
        }
    }
}

void RunMultiHitLineQuery(const RayQuery &query, LineHitList &list)
{
    list.mCount = 0;
    list.mReach = query.mLength;
    list.CollectWorldHits(query);
    u32 left = list.EntityHitLimit();
    const auto test = [&](CollidableObject &object)
    {
        RayHit hit(list.mReach);
        const EntityId entity = object.GetRayEntity();
        const bool isIgnored = entity != kNoEntity && entity == query.mIgnoredEntity;
        if (left > 0 && !isIgnored && object.RayTest(query, hit))
        {
            hit.mEntity = entity;
            list.AddHit(hit, list.EntityHitWeight(hit, object.GetRayKind()));
            --left;
        }
    };
    RayWalkObjects(query.mStart, query.mDirection, list.mReach, test);
}
}
