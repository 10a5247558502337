#pragma once

#include "data/level/objectives.h"

namespace Kovra
{
class LinkSets;
struct EventLinkSet;
struct NavGraph;

enum ColumnObjective : EntityId
{
    EscortObjective = kFirstObjectiveId, // from the start to the end
    RaiseBarObjective,
    FindFuelObjective,
    CarryFuelObjective,
    HoldQuarryObjective,
    StopTankObjective,

    FirstBoardObjective = StopTankObjective + 1, // one for each bay that the lorries leave
    ProtectObjective = FirstBoardObjective + 4,  // its markers show which lorry is hurt
    FetchSatchelObjective,                       // for the tank
};

/// One for each lorry, in the sawmill.
inline constexpr u32 kFuelCans = 3;
Vector3 GetFuelCan(u32 can);

/// Nothing points any more at where a lorry that is lost would wait.
void AddEndOfSigns(EventLinkSet &links, u32 lorry);

void WriteColumnMission(Stream &file, LinkSets &links, const NavGraph &ways);
}
