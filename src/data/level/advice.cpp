#include "data/level/advice.h"

#include "core/text/name_hash.h"
#include "data/level/link_sets.h"
#include "data/level/objectives.h"
#include "entity/classes/triggers/volume_trigger.h"
#include "entity/core/entity_record.h"
#include "entity/messages/entity_message.h"
#include "resources/data_names.h"

#include <utility>

namespace Kovra
{
static constexpr EntityId kFirstId = 2640;

namespace
{
struct Advice
{
    const char *mText; // followed by "_PC" it is for the keyboard alone
    PlanBox mPlace;    // whoever comes there for the first time is told
};
}

static constexpr Advice kAdvice[] = {
    {"Advice.Binoculars", {4, 9, -50, -41, -1, 3}},
    {"Advice.Aim", {-5, 3, -50, -39, -1, 3}},
    {"Advice.Quiet", {-3, 3, -36, -20, -1, 3}},
    {"Advice.Crouch", {-3, 3, -20, -12, -1, 3}},
};

void WriteAdvice(Stream &file, LinkSets &links)
{
    constexpr i32 kLongMessage = 69; // a slot whose texts stay long enough to be read in a fight
    EntityId id = kFirstId;
    for (const Advice &advice : kAdvice)
    {
        EventLinkSet set;
        const PromptPayload prompt = {
            .mSlot = kLongMessage, .mTextCategory = HashName(Names::kMenuTexts), .mText = HashName(advice.mText)};
        set.AddLink(MessageId::ShowPrompt, ToGameSystem, prompt);
        const EventLinkRef link = links.Add(EventTriggered, std::move(set));
        VolumeTrigger trigger(id++);
        trigger.mVolume.AddShape(MakeVolume(advice.mPlace));
        if (trigger.SetEventLinks({&link, 1}))
        {
            WriteEntityChunk(trigger, 0, file);
        }
    }
}
}
