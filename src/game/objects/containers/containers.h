#pragma once

// Things that are placed in a level and made from an object template: barrels, crates, window panes, lamps.
//
//   container_entity.h    its logic, on the host: what it bears, which parts are there, which ways they block
//   container_client.h    its half that is seen and collides, on every machine
//   container_messages.h  what the first tells the second
//
// A container is hurt by the same messages as everything else, and the rules of its template (world/rules) say
// what becomes of it. Its parts are named by their paths, never held.

namespace Kovra
{
/// Start-up, after that of the world objects.
void StartContainers();
}
