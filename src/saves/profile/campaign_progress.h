#pragma once

// How far the player has come in the campaign, alone and with friends.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// Records that the player enters a campaign level. A level reached in order can be selected in the menus from then on.
void NoteCampaignLevel(NameHash level);

/// Records that the player has won the previous level: unlocks `level` and continues the campaign there. 0: that was
/// the last level. mission: 0 in the campaign, else the single mission that the player had chosen, from 1 on.
void NoteNextLevel(NameHash level, u32 mission);

/// Records a mission that players have won together. Only four players earn the chapter's award.
void NoteMissionWon(NameHash level, u32 playerCount);

/// Index of the farthest level reached alone (LevelList::Solo), or either alone or with friends.
u32 GetCampaignProgressIndex(bool isAlone);
}
