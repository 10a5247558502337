#pragma once

#include "core/types.h"

namespace Kovra
{
/// Menu pages that game code opens, by their place in a table. Data names them so.
enum LevelPage : u32
{
    kPageHUD = 0,
    kPageScope = 2,
    kPagePause = 3,
    kPageMap = 4,
    kPageOverlay = 5, // open during a level, like the next but one
    kPageBinoculars = 6,
    kPageTagMarkers = 7,
    kPageObjectiveMarkers = 8,
    kPageMatchOverlay = 9,
    kPageLoadout = 10,     // while a level loads
    kPageLevelChange = 11, // while a level goes back to its checkpoint
    kPageMovie = 12,
    kPageMissionComplete = 15,
};

/// The page's id, the hash of its name. 0 for a place without one.
NameHash GetLevelPage(u32 index);

/// Those that belong to a running level.
void CloseLevelPages();
}
