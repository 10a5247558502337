#include "net/game/lobby_game.h"

namespace Kovra
{
static bool sIsForced;

void InitLobbyController() {}

bool UpdateLobbyController()
{
    return false;
}

f32 GetMatchCountdown()
{
    return -1;
}

bool CanLaunchMatch()
{
    return false;
}

void ForceMatchStart()
{
    sIsForced = true;
}

bool IsMatchStartForced()
{
    return sIsForced;
}
}
