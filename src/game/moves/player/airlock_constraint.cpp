#include "game/moves/player/airlock_constraint.h"

namespace Kovra
{
AirlockBlock gAirlockBlock;

void ClearAirlockBlock()
{
    gAirlockBlock = {};
}
}
