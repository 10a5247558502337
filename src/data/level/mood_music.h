#pragma once

// Music that follows enemies who search for the player or fight him: one of them is enough. Each source, a squad or a
// task of the mission, switches its own input.

#include "data/sounds/music_cues.h"
#include "entity/core/base_entity.h"
#include "entity/messages/event_links.h"

#include <vector>

namespace Kovra
{
class LinkSets;

/// Entities, as offsets from the first id.
enum MoodMusicEntity : u32
{
    Searching, // true while any source searches
    Fighting,
    SilenceCue,
    SearchCue,
    FightCue,
    Beginning,
    BeginningCue,
};
/// sources: the number of sources. They are numbered from 0.
void WriteMoodMusic(Stream &file, LinkSets &links, EntityId firstId, u32 sources);

enum class Mood : u8
{
    Calm,
    Searches,
    Fights,
};
void AddMood(EventLinkSet &links, EntityId firstId, u32 source, Mood mood);
/// Returns links for a squad's reports. addToFight: adds links for the start of a fight.
std::vector<EventLinkRef> LinkSquadToMusic(LinkSets &links, EntityId firstId, u32 source,
                                           void (*addToFight)(EventLinkSet &) = nullptr);
/// Hands the music over to the mission: moods no longer change it, and it stops.
void AddEndOfMoods(EventLinkSet &links, EntityId firstId);

/// Writes a trigger that changes the music on all machines.
void WriteMusicTrigger(Stream &file, EntityId id, MusicMood mood);
}
