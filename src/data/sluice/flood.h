#pragma once

namespace Kovra
{
class LinkSets;
class Stream;

/// Sudden death opens both sluices: water fills the canal and kills everyone in it.
void WriteFlood(Stream &file, LinkSets &links);
}
