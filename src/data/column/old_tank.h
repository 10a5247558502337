#pragma once

#include "entity/core/base_entity.h"

namespace Kovra
{
class DataSet;
class LinkSets;
class Stream;
struct EventLinkSet;

inline constexpr EntityId kOldTankId = 2380;
inline constexpr f32 kTanksEnd = 905; // metres north along the road: from there it shoots at the lorries in the quarry

/// It waits behind the pass, and comes down the road at a walk. isStopped: what happens then.
void WriteOldTank(Stream &file, LinkSets &links, EventLinkSet &&isStopped);
void AddOldTank(DataSet &data);
/// delay: seconds, time to go and meet it.
void AddStartOfTank(EventLinkSet &links, f32 delay = 45);
}
