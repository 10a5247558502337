#include "data/level/clock.h"

#include "data/level/link_sets.h"
#include "entity/classes/triggers/time_trigger.h"
#include "entity/core/entity_record.h"

#include <utility>

namespace Kovra
{
void WriteClock(Stream &file, LinkSets &links, EntityId id, f32 period, EventLinkSet &&ticks, ClockMode mode)
{
    TimeTrigger clock(id);
    clock.mPeriod = clock.mRemaining = period;
    if (mode == ClockMode::Repeats)
    {
        clock.mFlags |= TimeTrigger::Repeats;
    }
    clock.SetEntityEnabled(false);
    const EventLinkRef tick = links.Add(EventTriggered, std::move(ticks));
    if (clock.SetEventLinks({&tick, 1}))
    {
        WriteEntityChunk(clock, 0, file);
    }
}
}
