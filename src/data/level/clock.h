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

/// Counts down from when it is activated or reset, and tells at the end. In seconds.
void WriteClock(Stream &file, LinkSets &links, EntityId id, f32 period, EventLinkSet &&ticks,
                ClockMode mode = ClockMode::Once);
}
