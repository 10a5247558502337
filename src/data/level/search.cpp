#include "data/level/search.h"

#include "core/text/name_hash.h"
#include "data/level/objectives.h"
#include "entity/core/entity_record.h"
#include "resources/data_names.h"

namespace Kovra
{
void WriteSearch(Stream &file, EntityId id, const PlanBox &place, const char *text, const SearchSettings &search,
                 const std::vector<EventLinkRef> &events, bool isEnabled)
{
    SearchTrigger trigger(id);
    trigger.mVolume.AddShape(MakeVolume(place));
    trigger.mSettings.mTextCategory = HashName(Names::kObjectiveTexts);
    trigger.mSettings.mText = HashName(text);
    trigger.mSearch = search;
    trigger.SetEntityEnabled(isEnabled);
    if (trigger.SetEventLinks(events))
    {
        WriteEntityChunk(trigger, 0, file);
    }
}
}
