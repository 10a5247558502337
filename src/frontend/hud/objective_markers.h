#pragma once

#include "core/maths/geometry.h"

namespace Kovra
{
/// The part of the picture in which signs of places lie, in pixels. Below it stand health, prompts and weapon.
Rect GetMarkerArea(const Vector2 &picture);

/// Command of a custom element: signs at the places that the player has to go to. Its children are the pictures: of a
/// place while the objectives are shown, and otherwise; the arrow of one beyond the picture; the distance; then those
/// of markers of the kinds 1 and so on.
bool DrawObjectiveMarkers(bool showHelp);
}
