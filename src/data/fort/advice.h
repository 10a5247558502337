#pragma once

namespace Kovra
{
class EventLinkSet;
class LinkSets;
class Stream;

/// Shows a new player the keys at the point where he first needs them.
void WriteAdvice(Stream &file, LinkSets &links);
/// Ends the advice to be quiet: the guards are already fighting.
void AddWokenGuards(EventLinkSet &links);
/// Counts a killed enemy of the yard. When half of them are dead, the advice to sneak ends.
void AddFallenSleeper(EventLinkSet &links);
}
