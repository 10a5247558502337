#pragma once

// Statistics over all games of the player, as a part of his profile (saves/profile/profile_files.h). Restarting a level
// takes nothing away from them.
//
//     RegisterCareerStatistics();   // start-up
//     BeginCareerLevel();           // a level begins, or goes on from a checkpoint
//     UpdateCareer();               // each frame of play
//     SaveProfile();                // when a level ends or restarts
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
enum class Career : u8
{
    Campaign, // and co-op
    Adversarial,
    All,
};

/// id: 1040 to 1102. Returns 0 for others.
u32 GetCareerValue(u32 id, Career career);

void UpdateCareer();
/// Call at the end of a game that counts (saves/profile/lasting_statistics.h).
void CountCareerGame();

void BeginCareerLevel();

void RegisterCareerStatistics();
}
