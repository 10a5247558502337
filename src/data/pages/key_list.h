#pragma once

#include "core/types.h"

namespace Kovra
{
class GUIObject;

/// What the player's keys or buttons do, as he has bound them.
void AddKeyList(GUIObject &parent, f32 x, f32 y);
}
