#pragma once

#include "core/types.h"

namespace Kovra
{
class LinkSets;
class Stream;
struct EventLinkSet;

enum class ClockMode : u8
{
    Once,
    Repeats,
};

/// Writes a timer that counts down from its activation or reset. ticks: fired at the end. period: seconds.
void WriteClock(Stream &file, LinkSets &links, EntityId id, f32 period, EventLinkSet &&ticks,
                ClockMode mode = ClockMode::Once);
}
