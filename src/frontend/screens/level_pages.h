#pragma once

#include "core/types.h"

namespace Kovra
{
/// Menu pages that game code opens, by their index in a table. Data uses the same numbers.
enum LevelPage : u32
{
    kPageHUD = 0,
    kPageScope = 2,
    kPagePause = 3,
    kPageMap = 4,
    kPageOverlay = 5, // open during a level, like kPageTagMarkers
    kPageBinoculars = 6,
    kPageTagMarkers = 7,
    kPageObjectiveMarkers = 8,
    kPageMatchOverlay = 9,
    kPageLoadout = 10,     // while a level loads
    kPageLevelChange = 11, // while a level goes back to its checkpoint
    kPageMovie = 12,
    kPageMissionComplete = 15,
};

/// Returns the page's id, the hash of its name, or 0 if there is none.
NameHash GetLevelPage(u32 index);

/// Closes the pages that belong to a running level.
void CloseLevelPages();
}
