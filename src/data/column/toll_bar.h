#pragma once

#include "entity/core/base_entity.h"

namespace Kovra
{
class LinkSets;
class Stream;
struct EventLinkSet;

/// Shuts the road behind the ford. A crank beside it raises it, slowly. begins, isUp: what happens then.
void WriteTollBar(Stream &file, LinkSets &links, EventLinkSet &&begins, EventLinkSet &&isUp);
/// Players may turn the crank.
void AddTollCrank(EventLinkSet &links);
Vector3 GetTollCrank();
}
