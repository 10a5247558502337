#pragma once

namespace Kovra
{
/// Adds the render pass of the ring around the player's feet, a model named "AwarenessMeter". It shows through walls
/// and floors, but not through him. Without such a model there is none.
void StartAwarenessRing();
/// Call it when a level ends, before its models are deleted.
void ClearAwarenessRing();
}
