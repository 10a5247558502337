#pragma once

#include "core/types.h"

namespace Kovra
{
class LinkSets;
class Stream;
struct EventLinkSet;

/// The portcullis. It falls behind the players as soon as all have come in.
void WriteGate(Stream &file, LinkSets &links);
/// Lets it fall when all players are inside, for players who are placed in the fort and don't come through the gate.
void AddGateFall(EventLinkSet &links);
/// From now on, undead who stand in front of the gate for a while raise it.
void AddGateRaisers(EventLinkSet &links);

/// Trigger it during an explosion before the gate: the explosion then breaks the bars, and the attackers rush in. It
/// must have been activated.
inline constexpr EntityId kGateBurstId = 2613;
}
