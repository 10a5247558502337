#pragma once

#include "data/level/objectives.h"

namespace Kovra
{
/// What there is to do in the fort, by the ids of their entities.
enum FortObjective : EntityId
{
    GetInObjective = kFirstObjectiveId,
    ClearYardObjective,
    FindOilObjective,
    CarryOilObjective,
    HoldLampObjective,

    FirstAttackObjective = kFirstSideObjectiveId, // one for each side they come from
    TunnelAttackObjective,
    WallAttackObjective,
    CaptainObjective,
    HoldGateObjective, // from the first time that somebody is about to raise it
    StopCartObjective,
    ColumnObjective,
    FirstRelightObjective, // one for each time the lamp goes out
};
}
