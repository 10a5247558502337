#pragma once

#include "entity/core/base_entity.h"

namespace Kovra
{
class LinkSets;
class Stream;
struct EventLinkSet;
struct NavGraph;

/// Shuts the road behind the ford. A crank beside it raises it, slowly. begins, isUp: what happens then.
void WriteTollBar(Stream &file, LinkSets &links, const NavGraph &ways, EventLinkSet &&begins, EventLinkSet &&isUp);
/// Players may turn the crank, and everybody knows that nobody gets through.
void AddTollCrank(EventLinkSet &links);
Vector3 GetTollCrank();
}
