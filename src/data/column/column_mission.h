#pragma once

#include "data/level/objectives.h"

namespace Kovra
{
class LinkSets;

enum ColumnObjective : EntityId
{
    EscortObjective = kFirstObjectiveId, // from the start to the end
    RaiseBarObjective,
    FindFuelObjective,
    CarryFuelObjective,
    HoldQuarryObjective,
    StopTankObjective,

    FirstBoardObjective = StopTankObjective + 1, // one for each bay that the lorries leave
};

void WriteColumnMission(Stream &file, LinkSets &links);
}
