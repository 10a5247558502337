#pragma once

// The undead who wait for the column or attack it. Those of each bay know where the lorries park there.

#include "data/column/convoy.h"

namespace Kovra
{
class ChunkFileWriter;
class DataSet;

void AddRaiders(DataSet &data, ChunkFileWriter &file);
void WriteRaids(Stream &file, LinkSets &links);

/// Returns true for places that must be kept free because the undead appear there.
bool IsWhereDeadCome(const Vector3 &place);

/// Places those who stand in the sawmill.
void AddSleepers(EventLinkSet &links);
/// Places some who stand on the road beyond the bay.
void AddBystanders(EventLinkSet &links, ConvoyBay from);
/// Keeps those from appearing who haven't yet.
void AddEndOfBystanders(EventLinkSet &links, ConvoyBay from);
/// Starts the raid on a bay. The start's raiders come out of the woods at the pass, during the last drive. delay:
/// seconds.
void AddRaid(EventLinkSet &links, ConvoyBay bay, f32 delay = 0);
/// Stops the raid: no more raiders appear.
void AddEndOfRaid(EventLinkSet &links, ConvoyBay bay);
/// Removes the raiders that the column has left behind at a bay, because they count towards the limit of living
/// enemies. delay: seconds.
void AddEndOfDead(EventLinkSet &links, ConvoyBay bay, f32 delay = 0);
}
