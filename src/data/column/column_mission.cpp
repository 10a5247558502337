#include "data/column/column_mission.h"

#include "core/text/name_hash.h"
#include "data/column/convoy.h"
#include "data/column/valley.h"
#include "data/level/link_sets.h"
#include "entity/classes/triggers/time_trigger.h"
#include "entity/core/entity_record.h"
#include "entity/messages/entity_message.h"

#include <utility>

// The lamp that leads through the mist has gone out. Three lorries must get to the fort; they wait in a bay wherever
// something is in their way, and drive on when that is done.

namespace Kovra
{
namespace
{
constexpr EntityId kFirstPauseId = 2541; // by the bay that the lorries leave then
}

/// A clock that is started when the first lorry comes, and has them drive on.
static void WritePause(Stream &file, LinkSets &links, ConvoyBay bay, f32 seconds)
{
    EventLinkSet leaves;
    AddDeparture(leaves, static_cast<ConvoyBay>(static_cast<u32>(bay) + 1));
    TimeTrigger pause(kFirstPauseId + static_cast<u32>(bay));
    pause.mPeriod = pause.mRemaining = seconds;
    pause.SetEntityEnabled(bay == ConvoyBay::Start);
    const EventLinkRef link = links.Add(EventTriggered, std::move(leaves));
    if (pause.SetEventLinks({&link, 1}))
    {
        WriteEntityChunk(pause, 0, file);
    }
}

void WriteColumnMission(Stream &file, LinkSets &links)
{
    EventLinkSet arrivals[kConvoyBays];
    for (const ConvoyBay bay : {ConvoyBay::Ford, ConvoyBay::Sawmill, ConvoyBay::Quarry})
    {
        arrivals[static_cast<u32>(bay)].AddLink(MessageId::Activate, kFirstPauseId + static_cast<u32>(bay));
        WritePause(file, links, bay, 10);
    }
    WritePause(file, links, ConvoyBay::Start, 15);
    arrivals[static_cast<u32>(ConvoyBay::Fort)].AddLink(MessageId::IncrementObjective, EscortObjective);
    WriteConvoy(file, links, std::move(arrivals));

    EventLinkSet end;
    end.AddLink(MessageId::EndGame, ToGameSystem, EndGamePayload{.mWord = HashName("MissionComplete.Column")}, 3);
    const EventLinkRef link = links.Add(Objective::EventCompleted, std::move(end));
    WriteObjective(file,
                   {EscortObjective,
                    "Escort",
                    kConvoyLorries,
                    {{.mMarker = FindConvoyPlace(ConvoyBay::Fort, 0) + kWorldUp * 2}}},
                   {&link, 1});
}
}
