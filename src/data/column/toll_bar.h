#pragma once

#include "entity/core/base_entity.h"

namespace Kovra
{
inline constexpr f32 kTollBarTime = 45; // seconds that it takes to rise

class LinkSets;
class Stream;
struct EventLinkSet;
struct NavGraph;

/// A barrier across the road behind the ford. A crank beside it raises it slowly. begins, isUp: fired at the start and
/// at the end.
void WriteTollBar(Stream &file, LinkSets &links, const NavGraph &ways, EventLinkSet &&begins, EventLinkSet &&isUp);
/// Enables the crank for players, and lets the AI know that the road is blocked.
void AddTollCrank(EventLinkSet &links);
Vector3 GetTollCrank();
}
