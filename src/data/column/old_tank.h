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
inline constexpr f32 kTanksEnd = 905; // metres north along the road, from where it shoots at the lorries in the quarry

inline constexpr u32 kTankPosts = 3; // above the ruins with the satchels, past them, and before the quarry

/// Writes a tank that waits behind the pass, and comes down the road at walking speed. comes: fired at each post.
/// isStopped: fired when it is stopped.
void WriteOldTank(Stream &file, LinkSets &links, EventLinkSet (&&comes)[kTankPosts], EventLinkSet &&isStopped);
void AddOldTank(DataSet &data);
/// Returns the point of its path this far north, in metres.
Vector3 FindTanksPlace(f32 north);
void AddStartOfTank(EventLinkSet &links, f32 delay = 0);
/// Speeds it up until it reaches its first post. May be used before it starts.
void AddHurryOfTank(EventLinkSet &links);
}
