#pragma once

#include "data/fort/fort_objectives.h"

namespace Kovra
{
class LinkSets;
class Stream;
struct EventLinkSet;

/// Objectives with their markers, and what completes them.
void WriteMission(Stream &file, LinkSets &links);
/// From everywhere to a place in the cellar, or in the tunnel that leads there.
std::vector<Station> MakeWayToCellar(const Vector3 &place);
/// The column can't cross.
void AddFallenBridge(EventLinkSet &links);
}
