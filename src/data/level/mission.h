#pragma once

#include "core/types.h"

namespace Kovra
{
class LinkSets;
class Stream;

/// What there is to do in the fort, by the ids of their entities.
enum FortObjective : EntityId
{
    GetInObjective = 2500,
    ClearYardObjective,
    FindOilObjective,
    CarryOilObjective,
};

/// Objectives with their markers, and what completes them.
void WriteMission(Stream &file, LinkSets &links);
}
