#pragma once

#include "entity/core/base_entity.h"

namespace Kovra
{
class DataSet;
class LinkSets;
class Stream;
struct EventLinkSet;

inline constexpr EntityId kOldTankId = 2380;

/// It waits behind the pass, and comes down the road at a walk. isStopped: what happens then.
void WriteOldTank(Stream &file, LinkSets &links, EventLinkSet &&isStopped);
void AddOldTank(DataSet &data);
void AddStartOfTank(EventLinkSet &links);
}
