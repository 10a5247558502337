#pragma once

namespace Kovra
{
// Commands of custom elements, which draw the pictures that are the element's children. Arcs are rotated around the
// screen's centre; unrotated, they stand for what lies ahead.

/// Draws an arc for each attacker who has hit the player a moment ago.
bool DrawHitDirections();
/// Covers the whole screen with the picture, more strongly the less health is left.
bool DrawLowHealth();
/// Draws an arc for each enemy who has noticed the player. The second picture is for those who are sure of him.
bool DrawAwarenessMeterOnHUD();
/// Shows where a shot would end.
bool DrawImpact();
}
