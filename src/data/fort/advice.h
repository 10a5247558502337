#pragma once

namespace Kovra
{
class EventLinkSet;
class LinkSets;
class Stream;

/// Tells a new player of keys where he first needs them.
void WriteAdvice(Stream &file, LinkSets &links);
/// The guards fight: it is too late to be quiet.
void AddWokenGuards(EventLinkSet &links);
/// One of those in the yard has fallen. When half of them have, nobody is left to creep past.
void AddFallenSleeper(EventLinkSet &links);
}
