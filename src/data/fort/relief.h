#pragma once

#include "core/maths/vector.h"
#include "core/types.h"

namespace Kovra
{
class Stream;
struct EventLinkSet;

inline constexpr u32 kColumnLorries = 3;

/// The relief column: lorries that come up the road out of the mist with their lamps on. They have no riders, which
/// can't be seen from the fort.
void WriteColumn(Stream &file);
/// Sounds its horn and starts it.
void AddArrival(EventLinkSet &links);
/// Switches its lamps to their look from nearby. From the fort they only show as large glows.
void AddNearLamps(EventLinkSet &links);

struct LorryStand
{
    Vector3 mPlace, mAhead;
};
/// Returns where a lorry has stopped. 0: the first one.
LorryStand FindLorryStand(u32 number);
}
