#pragma once

// How good a host this player makes. Who stays in his games stands before who leaves them, so the lobby loses its host
// less often.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// 0 to 10. The best one is the next host.
i8 GetQualityLevel();

/// A game of the lobby begins.
void CountBegunGame(bool isHosting);
/// He was there when it ended.
void CountFinishedGame();
}
