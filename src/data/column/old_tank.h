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

inline constexpr u32 kTankPosts = 3; // above the ruins where the satchels lie, past them, and before the quarry

/// It waits behind the pass, and comes down the road at a walk. comes: what happens at each post. isStopped: and when
/// it is no more.
void WriteOldTank(Stream &file, LinkSets &links, EventLinkSet (&&comes)[kTankPosts], EventLinkSet &&isStopped);
void AddOldTank(DataSet &data);
/// On its way, so far in the north.
Vector3 FindTanksPlace(f32 north);
void AddStartOfTank(EventLinkSet &links, f32 delay = 0);
/// Until it comes to its first post. Also before it starts.
void AddHurryOfTank(EventLinkSet &links);
}
