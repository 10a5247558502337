#pragma once

namespace Kovra
{
class LinkSets;
class Stream;
struct EventLinkSet;

/// Objectives with their markers, and what completes them.
void WriteMission(Stream &file, LinkSets &links);
/// The column can't cross.
void AddFallenBridge(EventLinkSet &links);
}
