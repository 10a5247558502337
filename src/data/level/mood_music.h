#pragma once

// A level's music follows who searches for the player and who fights him: one of them is enough, whoever it is. Each
// source, a squad or a task of the mission, switches an input of its own.

#include "data/sounds/music_cues.h"
#include "entity/core/base_entity.h"
#include "entity/messages/event_links.h"

#include <vector>

namespace Kovra
{
class LinkSets;

/// Entities, counted from the first id.
enum MoodMusicEntity : u32
{
    Searching, // whether anybody does
    Fighting,
    SilenceCue,
    SearchCue,
    FightCue,
    Beginning,
    BeginningCue,
};
/// `sources`: how many may speak, counted from 0.
void WriteMoodMusic(Stream &file, LinkSets &links, EntityId firstId, u32 sources);

enum class Mood : u8
{
    Calm,
    Searches,
    Fights,
};
void AddMood(EventLinkSet &links, EntityId firstId, u32 source, Mood mood);
/// What a squad reports. addToFight: what else happens when it begins to fight.
std::vector<EventLinkRef> LinkSquadToMusic(LinkSets &links, EntityId firstId, u32 source,
                                           void (*addToFight)(EventLinkSet &) = nullptr);
/// The mission takes over: from now on nobody's mood changes the music, which falls silent.
void AddEndOfMoods(EventLinkSet &links, EntityId firstId);

/// Triggered, it has the music of all machines change.
void WriteMusicTrigger(Stream &file, EntityId id, MusicMood mood);
}
