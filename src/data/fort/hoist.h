#pragma once

#include "core/types.h"

namespace Kovra
{
class LinkSets;
class Stream;
struct NavGraph;

/// The hoist from the yard to the wall walk, and what works it.
void WriteHoist(Stream &file, LinkSets &links);
/// Nobody walks in below the platform while that moves.
void WriteHoistShaft(const NavGraph &graph, Stream &file);
}
