#pragma once

namespace Kovra
{
class LinkSets;
class Stream;
struct EventLinkSet;

/// The portcullis. It falls behind the players as soon as all have come in.
void WriteGate(Stream &file, LinkSets &links);
/// They haul it up from outside.
void AddGateRising(EventLinkSet &links);
}
