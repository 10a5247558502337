#pragma once

namespace Kovra
{
// Commands of custom elements. The element's children are the pictures that they draw. Arcs are turned about the middle
// of the screen; as they are painted they stand for what lies ahead.

/// An arc for each who has hit the player a moment ago.
bool DrawHitDirections(bool showHelp);
/// The picture covers all of the screen, the more the less health is left.
bool DrawLowHealth(bool showHelp);
/// For each enemy who has noticed the player. The second picture: for who is sure of him.
bool DrawAwarenessMeterOnHUD(bool showHelp);
/// Where a shot would end.
bool DrawImpact(bool showHelp);
}
