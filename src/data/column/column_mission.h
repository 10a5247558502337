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

    FirstBoardObjective = StopTankObjective + 1, // one for each bay that the lorries depart from
    ProtectObjective = FirstBoardObjective + 4,  // its markers show which lorries are under attack
    FetchSatchelObjective,                       // for the tank
};

/// One fuel can for each lorry, in the sawmill.
inline constexpr u32 kFuelCans = 3;
Vector3 GetFuelCan(u32 can);

/// Has somebody say that the comrades stay at the quarry. Active once their lorry has reached it.
inline constexpr EntityId kFarewellId = 2569;

/// Removes the markers of a lost lorry.
void AddEndOfSigns(EventLinkSet &links, u32 lorry);

void WriteColumnMission(Stream &file, LinkSets &links, const NavGraph &ways);
}
