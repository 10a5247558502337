#pragma once

namespace Kovra
{
// Commands of custom elements. The element's children are the pictures that they draw: each is turned about the middle
// of the screen, where it stands for what lies ahead.

/// An arc for each who has hit the player a moment ago.
bool DrawHitDirections(bool showHelp);
/// For each enemy who has noticed the player. The second picture: who is after him.
bool DrawAwarenessMeterOnHUD(bool showHelp);
}
