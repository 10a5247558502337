#pragma once

// Where players stand to do what the valley's mission asks of them.

#include "data/column/column_mission.h"
#include "data/column/valley.h"

namespace Kovra
{
/// On the hall's floor, in reach of it.
inline Vector3 BesideCan(u32 can)
{
    constexpr Vector3 kPlaces[kFuelCans] = {At(-40.3f, 644, 5.7f), At(-36.2f, 649, 5.7f), At(-41.6f, 636.8f, 5.7f)};
    return kPlaces[can];
}
}
