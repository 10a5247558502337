#pragma once

#include "core/types.h"

namespace Kovra
{
class Stream;
struct EventLinkSet;

/// The relief column: trucks that come up the road out of the mist, with their lamps on.
void WriteColumn(Stream &file);
/// Its horn is heard, and it drives up.
void AddArrival(EventLinkSet &links);
}
