/*
 * Builds the logic that turns reports of enemy squads into music. Each source switches its own
 * input on two logic triggers, one for searching and one for fighting, which are true while at
 * least one input is on. When either changes, it triggers one of the music cues that
 * WriteMoodMusic places at fixed offsets from the first id. AddMood and LinkSquadToMusic make the
 * messages that switch the inputs.
 */
#include "data/level/mood_music.h"

#include "ai/squads/infantry_squad.h"
#include "data/level/link_sets.h"
#include "entity/classes/effects/music_trigger.h"
#include "entity/classes/logic/logic_trigger.h"
#include "entity/classes/triggers/time_trigger.h"
#include "entity/core/entity_record.h"

namespace Kovra
{
void WriteMusicTrigger(Stream &file, EntityId id, MusicMood mood)
{
    DynamicMusicTrigger trigger(id);
    trigger.mCue = u32(mood);
    WriteEntityChunk(trigger, 0, file);
}

// A logic trigger stores plain numbers of link sets, so the event of the returned link is 0 and
// goes unused.
static u16 AddTrigger(LinkSets &links, EntityId target)
{
    EventLinkSet set;
    set.AddLink(MessageId::Trigger, target);
    return links.Add(0, std::move(set)).mLinkSet;
}

static void WriteAnyOf(Stream &file, EntityId id, u32 sources, u16 whenTrue, u16 whenFalse)
{
    LogicTrigger any(id);
    any.mMode = LogicTrigger::Mode::Any;
    for (u32 source = 0; source < sources; ++source)
    {
        // The keys are the source numbers that AddMood sends as payload.
        any.mInputs.GrowAndAppend({.mKey = source});
    }
    any.mTrueLinkSet = whenTrue;
    any.mFalseLinkSet = whenFalse;
    WriteEntityChunk(any, 0, file);
}

void WriteMoodMusic(Stream &file, LinkSets &links, EntityId firstId, u32 sources)
{
    const u16 silence = AddTrigger(links, firstId + SilenceCue), search = AddTrigger(links, firstId + SearchCue),
              fight = AddTrigger(links, firstId + FightCue);
    WriteAnyOf(file, firstId + Searching, sources, search, silence);
    // When fighting ends the music falls back to the search cue; silence comes with the end of
    // searching.
    WriteAnyOf(file, firstId + Fighting, sources, fight, search);
    WriteMusicTrigger(file, firstId + SilenceCue, MusicMood::Silence);
    WriteMusicTrigger(file, firstId + SearchCue, MusicMood::Search);
    WriteMusicTrigger(file, firstId + FightCue, MusicMood::Fight);

    // The music plays from the start, muted, so that all layers are in sync.
    TimeTrigger start(firstId + Beginning);
    const EventLinkRef link = {EventTriggered, AddTrigger(links, firstId + BeginningCue)};
    if (start.SetEventLinks({&link, 1}))
    {
        WriteEntityChunk(start, 0, file);
    }
    WriteMusicTrigger(file, firstId + BeginningCue, MusicMood::Watch);
}

/// Fighting implies searching. The louder mood is switched on last, and off first.
void AddMood(EventLinkSet &links, EntityId firstId, u32 source, Mood mood)
{
    if (mood == Mood::Calm)
    {
        // Fighting goes off first: its search cue is then followed by silence. The other way
        // round, the search music would come last and go on though nobody searches.
        links.AddLink(MessageId::SetInputOff, firstId + Fighting, WordPayload{source});
        links.AddLink(MessageId::SetInputOff, firstId + Searching, WordPayload{source});
        return;
    }
    // Searches leaves the fighting input as it is, so a squad's fight lasts until Calm.
    links.AddLink(MessageId::SetInputOn, firstId + Searching, WordPayload{source});
    if (mood == Mood::Fights)
    {
        links.AddLink(MessageId::SetInputOn, firstId + Fighting, WordPayload{source});
    }
}

std::vector<EventLinkRef> LinkSquadToMusic(LinkSets &links, EntityId firstId, u32 source,
                                           void (*addToFight)(EventLinkSet &))
{
    constexpr std::pair<u16, Mood> kReports[] = {{InfantrySquad::EventSearches, Mood::Searches},
                                                 {InfantrySquad::EventFights, Mood::Fights},
                                                 {InfantrySquad::EventIsCalm, Mood::Calm}};
    std::vector<EventLinkRef> events;
    for (const auto &[event, mood] : kReports)
    {
        EventLinkSet set;
        AddMood(set, firstId, source, mood);
        if (addToFight && mood == Mood::Fights)
        {
            addToFight(set);
        }
        events.push_back(links.Add(event, std::move(set)));
    }
    return events;
}

void AddEndOfMoods(EventLinkSet &links, EntityId firstId)
{
    // With both logic triggers off before the cue, later reports can't start music again.
    links.AddLink(MessageId::Deactivate, firstId + Searching);
    links.AddLink(MessageId::Deactivate, firstId + Fighting);
    links.AddLink(MessageId::Trigger, firstId + SilenceCue);
}
}
