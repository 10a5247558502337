#pragma once

namespace Kovra
{
class LinkSets;
class Stream;

/// Objectives with their markers, and what completes them.
void WriteMission(Stream &file, LinkSets &links);
}
