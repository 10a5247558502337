#pragma once

#include "entity/classes/objectives/objective.h"

#include <vector>

namespace Kovra
{
class LinkSets;
struct EventLinkSet;

/// Writes the attackers who come for the lamp once it burns. Returns the timer events that start their attacks.
std::vector<Objective::TimerEvent> WriteAssault(Stream &file, LinkSets &links);

/// Attackers who come when these entities are activated: out of the cellar's corners, and over the north wall.
inline constexpr EntityId kCellarAmbush = 2819, kWallAmbush = 2814;
void WriteAmbush(Stream &file, LinkSets &links);

/// Entrances that the player can close. While one is open, an attacker comes through it every few seconds.
enum class WayIn : u8
{
    Gate,
    Tunnel,
};
void AddOpenWay(EventLinkSet &links, WayIn way);
void AddShutWay(EventLinkSet &links, WayIn way);

/// Ends all attacks through the tunnel, current and future ones.
void AddBuriedTunnel(EventLinkSet &links);
/// Ends all attacks up the road.
void AddCutRoad(EventLinkSet &links);
/// Starts the final rush of the attackers, when nothing holds them up any more.
void AddLastColumn(EventLinkSet &links);

/// Kills all attackers.
void AddEndOfAssault(EventLinkSet &links);
}
