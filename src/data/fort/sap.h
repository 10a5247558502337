#pragma once

namespace Kovra
{
class DataSet;
class LinkSets;
class Stream;
struct EventLinkSet;

/// The wall between the old tunnel and the cellar, and the beam that supports the tunnel's roof.
void WriteSap(Stream &file, LinkSets &links);
/// Adds their strength.
void AddSapBlueprints(DataSet &data);
/// Breaks the wall from behind.
void AddSapBurst(EventLinkSet &links);
}
