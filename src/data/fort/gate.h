#pragma once

#include "core/types.h"

namespace Kovra
{
class LinkSets;
class Stream;
struct EventLinkSet;

/// The portcullis. It falls behind the players as soon as all have come in.
void WriteGate(Stream &file, LinkSets &links);
/// Players who are put into the fort haven't come through it: it falls as soon as all are there.
void AddGateFall(EventLinkSet &links);
/// From now on whoever of the dead has stood before it for a while hauls it up.
void AddGateRaisers(EventLinkSet &links);

/// Triggered while something goes off before the gate, it lets that break the bars, and the attackers storm in. It must
/// have been activated.
inline constexpr EntityId kGateBurstId = 2613;
}
