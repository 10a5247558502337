#pragma once

#include "core/maths/vector.h"
#include "core/types.h"

namespace Kovra
{
class Stream;
struct EventLinkSet;

inline constexpr u32 kColumnLorries = 3;

/// The relief column: lorries that come up the road out of the mist, with their lamps on. Nobody sits on them: from the
/// fort that can't be seen.
void WriteColumn(Stream &file);
/// Its horn is heard, and it drives up.
void AddArrival(EventLinkSet &links);
/// Its lamps as they look from the road: from the fort they only show as large glows.
void AddNearLamps(EventLinkSet &links);

struct LorryStand
{
    Vector3 mPlace, mAhead;
};
/// Where they have come to a halt. 0: the first one.
LorryStand FindLorryStand(u32 number);
}
