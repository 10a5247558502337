#pragma once

#include "data/level/objectives.h"

namespace Kovra
{
/// The fort's objectives, by the ids of their entities.
enum FortObjective : EntityId
{
    GetInObjective = kFirstObjectiveId,
    ClearYardObjective,
    FindOilObjective,
    CarryOilObjective,
    HoldLampObjective,

    FirstAttackObjective = kFirstSideObjectiveId, // one for each side from which attackers come
    TunnelAttackObjective,
    WallAttackObjective,
    CaptainObjective,
    HoldGateObjective, // from the first attempt to raise it
    StopCartObjective,
    ColumnObjective,
    FirstRelightObjective, // one for each time the lamp goes out
};
}
