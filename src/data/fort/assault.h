#pragma once

#include "entity/classes/objectives/objective.h"

#include <vector>

namespace Kovra
{
class LinkSets;
struct EventLinkSet;

/// Who comes for the lamp once it burns. Returns the events of the clock that calls them.
std::vector<Objective::TimerEvent> WriteAssault(Stream &file, LinkSets &links);

/// They wait in the cellar, and come when this entity is activated.
inline constexpr EntityId kCellarAmbush = 2819;
void WriteAmbush(Stream &file, LinkSets &links);

/// The ways in that the player can shut. While one is open, somebody comes through it every few seconds.
enum class WayIn : u8
{
    Gate,
    Tunnel,
};
void AddOpenWay(EventLinkSet &links, WayIn way);
void AddShutWay(EventLinkSet &links, WayIn way);

/// Nobody comes through the tunnel any more, now or later.
void AddBuriedTunnel(EventLinkSet &links);
/// Nor up the road.
void AddCutRoad(EventLinkSet &links);
/// They storm in, since nothing holds them up any more.
void AddLastColumn(EventLinkSet &links);

/// All of them fall.
void AddEndOfAssault(EventLinkSet &links);
}
