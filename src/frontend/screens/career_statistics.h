#pragma once

// What the player has achieved in all his games, as a part of his profile (saves/profile/profile_files.h). A level
// that he begins anew takes nothing away from it.
//
//     RegisterCareerStatistics();   // start-up
//     BeginCareerLevel();           // a level begins, or goes on from a checkpoint
//     UpdateCareer();               // each frame of play
//     SaveProfile();                // when a level ends or begins anew
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
enum class Career : u8
{
    Campaign, // and games with friends
    Adversarial,
    All,
};

/// Ids from 1040 to 1102; others are 0.
u32 GetCareerValue(u32 id, Career career);

void UpdateCareer();
/// The game has come to its end, and counts (saves/profile/lasting_statistics.h).
void CountCareerGame();

void BeginCareerLevel();

void RegisterCareerStatistics();
}
