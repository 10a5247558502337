#pragma once

namespace Kovra
{
class LinkSets;
class Stream;

/// Sudden death opens both sluices: water fills the canal, and nobody who stays there lives.
void WriteFlood(Stream &file, LinkSets &links);
}
