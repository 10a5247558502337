#pragma once

// Objects placed in a level and made from an object template: barrels, crates, window panes, lamps.
//
//   container_entity.h    the logic, on the host: health, parts, and the navigation links it blocks
//   container_client.h    the half that is seen and collides, on every machine
//   container_messages.h  messages from the first to the second
//
// Containers take damage from the same messages as everything else, and the rules of their template (world/rules)
// decide what happens to them. Refer to parts by their paths; never keep pointers to them.

namespace Kovra
{
/// Start-up, after the world objects.
void StartContainers();
}
