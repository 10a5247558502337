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
    HoldQuarryObjective,
    StopTankObjective,
};

void WriteColumnMission(Stream &file, LinkSets &links);
}
