#pragma once

// How far the player has come in the campaign, alone and with friends.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// He enters a level of the list. What he has reached that way he may choose from then on.
void NoteCampaignLevel(NameHash level);

/// He has won the level before it, so this one is reached, and the campaign goes on with it. 0: that was the last.
/// mission: 0 in the campaign, else the single mission that the player had chosen, from 1 on.
void NoteNextLevel(NameHash level, u32 mission);

/// Players have won it together. Four of them are honoured for it.
void NoteMissionWon(NameHash level, u32 playerCount);

/// Place in the list of the farthest one: LevelList::Solo, or what he has reached either way.
u32 GetCampaignProgressIndex(bool isAlone);
}
