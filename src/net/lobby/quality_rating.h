#pragma once

// Rates how good a host this player makes. Players who finish their games rank above those who leave, so that lobbies
// lose their host less often.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// Returns 0 to 10. The member with the highest value is the next host.
i8 GetQualityLevel();

/// Call it when a game of the lobby begins.
void CountBegunGame(bool isHosting);
/// Call it if this player was still there when the game was completed.
void CountFinishedGame();
}
