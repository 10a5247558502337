#pragma once

#include "core/types.h"

namespace Kovra
{
class LinkSets;
class Stream;
struct NavGraph;

/// The hoist from the yard to the wall walk, and its controls.
void WriteHoist(Stream &file, LinkSets &links);
/// Keeps the AI from walking under the platform while it moves.
void WriteHoistShaft(const NavGraph &graph, Stream &file);
}
