#pragma once

namespace Kovra
{
class DataSet;
class LinkSets;
class Stream;
struct EventLinkSet;

/// The wall that closes the old tunnel to the cellar, and the beam that holds the tunnel's roof.
void WriteSap(Stream &file, LinkSets &links);
/// How much they bear.
void AddSapBlueprints(DataSet &data);
/// The wall is broken from behind.
void AddSapBurst(EventLinkSet &links);
}
