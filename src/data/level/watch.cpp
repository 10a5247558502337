#include "data/level/watch.h"

#include "data/level/link_sets.h"
#include "data/level/objectives.h"
#include "entity/classes/triggers/volume_trigger.h"
#include "entity/core/entity_record.h"

#include <utility>

namespace Kovra
{
void WriteWatch(Stream &file, LinkSets &links, EntityId id, Span<const PlanBox> places, EventLinkSet &&comes,
                EventLinkSet &&goes)
{
    VolumeTrigger watch(id);
    watch.mModes = VolumeTrigger::kNotPlayed;
    watch.mTriggerFlags = 0;
    for (const PlanBox &place : places)
    {
        watch.mVolume.AddShape(MakeVolume(place));
    }
    watch.SetEntityEnabled(false);
    const EventLinkRef events[] = {links.Add(EventTriggered, std::move(comes)),
                                   links.Add(EventUntriggered, std::move(goes))};
    if (watch.SetEventLinks(events))
    {
        WriteEntityChunk(watch, 0, file);
    }
}
}
