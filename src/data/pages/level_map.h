#pragma once

#include "core/maths/geometry.h"

namespace Kovra
{
class GUIObject;

/// The map of the level with the signs that a command draws on it (frontend/hud/map_view.h).
void AddLevelMap(GUIObject &parent, const Rect &place, const char *command);
}
