#pragma once

#include "data/fort/fort_objectives.h"

namespace Kovra
{
class LinkSets;
class Stream;
struct EventLinkSet;

/// Activate it to save a checkpoint during the siege.
inline constexpr EntityId kCheckpointId = 2549;

/// Writes the objectives with their markers, and the events that complete them.
void WriteMission(Stream &file, LinkSets &links);
/// Returns marker stations that lead from anywhere to a place in the cellar, or in the tunnel to it.
std::vector<Station> MakeWayToCellar(const Vector3 &place);
/// Handles the loss of the bridge: the column can't cross.
void AddFallenBridge(EventLinkSet &links);
}
