#pragma once

#include "core/types.h"

namespace Kovra
{
class GUIObject;

/// Adds a list of the player's keys or buttons with their actions, as he has bound them.
void AddKeyList(GUIObject &parent, f32 x, f32 y);
}
