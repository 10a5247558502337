#pragma once

namespace Kovra
{
class LinkSets;
class Stream;

/// Tells a new player of keys where he first needs them.
void WriteAdvice(Stream &file, LinkSets &links);
}
