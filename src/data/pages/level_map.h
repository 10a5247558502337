#pragma once

#include "core/maths/geometry.h"

namespace Kovra
{
class GUIObject;

/// Adds the level's map. The command draws the signs on it (frontend/hud/map_view.h).
void AddLevelMap(GUIObject &parent, const Rect &place, const char *command);
}
