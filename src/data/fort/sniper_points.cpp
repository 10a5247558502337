/*
 * Writes four places for marksmen, each turned towards the same point at the gate and linked to
 * the three others.
 */
#include "data/fort/sniper_points.h"

#include "data/fort/fort_plan.h"
#include "entity/core/entity_record.h"
#include "game/objects/sniper_point.h"

#include <iterator>

namespace Kovra
{
static constexpr EntityId kFirstId = 2400;

void WriteSniperPoints(Stream &file)
{
    constexpr Vector3 kPlaces[] = {At(11, -44, 0), At(1, -44, 0), At(7, -44, 0), At(12.2f, -41, 0)};
    constexpr Vector3 kGate = At(0, -16, 3);
    constexpr u32 kCount = std::size(kPlaces);
    for (u32 i = 0; i < kCount; ++i)
    {
        SniperPoint point(kFirstId + i);
        point.mPosition = kPlaces[i];
        point.SetRotation(QuaternionFromMatrix3(BasisFromDirection(kWorldUp, kGate - kPlaces[i])));
        for (u32 other = 1; other < kCount; ++other)
        {
            // other starts at 1, so a point never links to itself: i = 2 gives 2403, 2400 and
            // 2401. mLinkedPoints needs room for kCount - 1 ids.
            point.mLinkedPoints[other - 1] = kFirstId + (i + other) % kCount;
        }
        WriteEntityChunk(point, 0, file);
    }
}
}
