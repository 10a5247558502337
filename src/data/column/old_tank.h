#pragma once

#include "core/maths/vector.h"
#include "entity/core/base_entity.h"

namespace Kovra
{
class DataSet;
class LinkSets;
class Stream;
struct EventLinkSet;

inline constexpr EntityId kOldTankId = 2380;
inline constexpr f32 kTanksEnd = 905; // metres north along the road: from there it shoots at the lorries in the quarry

/// It waits behind the pass, and comes down the road at a walk. isNear: what happens when it is above the ruins where
/// the satchels lie. isStopped: and when it is no more.
void WriteOldTank(Stream &file, LinkSets &links, EventLinkSet &&isNear, EventLinkSet &&isStopped);
void AddOldTank(DataSet &data);
/// On its way, so far in the north.
Vector3 FindTanksPlace(f32 north);
void AddStartOfTank(EventLinkSet &links, f32 delay = 0);
}
