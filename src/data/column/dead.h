#pragma once

// Who waits for the column, and who comes for it: the dead of each place know where the lorries stand there.

#include "data/column/convoy.h"

namespace Kovra
{
class ChunkFileWriter;
class DataSet;

void AddRaiders(DataSet &data, ChunkFileWriter &file);
void WriteRaids(Stream &file, LinkSets &links);

/// Nothing may lie there.
bool IsWhereDeadCome(const Vector3 &place);

/// Those in the sawmill stand there from now on.
void AddSleepers(EventLinkSet &links);
/// They come from now on. Those of the start come out of the woods at the pass, on the last ride. delay: seconds.
void AddRaid(EventLinkSet &links, ConvoyBay bay, f32 delay = 0);
/// Nobody comes any more.
void AddEndOfRaid(EventLinkSet &links, ConvoyBay bay);
/// Whoever the column has left behind there vanishes: else he would count among those who may live at once. delay:
/// seconds.
void AddEndOfDead(EventLinkSet &links, ConvoyBay bay, f32 delay = 0);
}
