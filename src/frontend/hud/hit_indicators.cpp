#include "frontend/hud/hit_indicators.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
f32 GetHitDirectionAngle(const Vector3 &attacker, const Vector3 &victim, const Vector3 &facing)
{
    const Vector3 way = attacker - victim;
    const f32 ahead = way.x * facing.x + way.z * facing.z;
    const f32 right = way.x * facing.z - way.z * facing.x;
    return ahead == 0 && right == 0 ? 0 : std::atan2(right, ahead);
}

bool HitIndicatorList::AddHitIndicator(EntityId attacker, const Vector3 &place, f32 seconds)
{
    HitIndicator *end = mItems + mCount;
    HitIndicator *found =
        std::find_if(mItems, end, [attacker](const HitIndicator &item) { return item.mAttacker == attacker; });
    if (found == end)
    {
        if (mCount == kCapacity)
        {
            return false;
        }
        ++mCount;
    }
    *found = {attacker, place, seconds};
    return true;
}

void HitIndicatorList::UpdateHitIndicators(f32 seconds)
{
    HitIndicator *end = mItems + mCount;
    for (HitIndicator *item = mItems; item != end; ++item)
    {
        item->mTimeLeft -= seconds;
    }
    end = std::remove_if(mItems, end, [](const HitIndicator &item) { return item.mTimeLeft <= 0; });
    mCount = static_cast<u32>(end - mItems);
}
}
