#pragma once

#include "core/maths/vector.h"

namespace Kovra
{
/// What an airlock doesn't let the player through, in this frame.
struct AirlockBlock
{
    bool mIsBlocked = false;
    Vector3 mNormal; // level; he may not go against it
};
extern AirlockBlock gAirlockBlock;

/// With the time that the display shows.
void ClearAirlockBlock();
}
