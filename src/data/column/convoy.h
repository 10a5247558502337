#pragma once

// Three lorries that drive from the valley's south to the fort, from bay to bay (valley.h). Each has a way of its own,
// so that a wreck stands in nobody's way.

#include "entity/core/base_entity.h"

namespace Kovra
{
class ChunkFileWriter;
class DataSet;
class LinkSets;
class Stream;
struct EventLinkSet;
struct NavGraph;

inline constexpr u32 kConvoyLorries = 3, kConvoyBays = 5;
inline constexpr EntityId kFirstConvoyLorryId = 2300;
inline constexpr EntityId kFirstConvoyRiderId = 2310; // eight for each
inline constexpr EntityId kFirstLorryLeftId = 4320;   // each is there as long as its lorry isn't lost

enum class ConvoyBay : u8
{
    Start,
    Ford,
    Sawmill,
    Quarry,
    Fort,
};

/// arrivals: what happens when a lorry has come to that bay, by ConvoyBay. alarms: when that lorry has been hurt. loss:
/// when one is lost.
void WriteConvoy(Stream &file, LinkSets &links, const NavGraph &ways, EventLinkSet (&&arrivals)[kConvoyBays],
                 EventLinkSet (&&alarms)[kConvoyLorries], EventLinkSet &&loss);
/// Those on the bed of the last lorry, who fight.
void AddComrades(DataSet &data, ChunkFileWriter &file);
void AddComradesGetOff(EventLinkSet &links);
/// Their crews have mended what is left of them: else a checkpoint could come too late.
void AddRepairs(EventLinkSet &links);
/// Whether those who wait can be hurt.
void SwitchDanger(EventLinkSet &links, bool isThere);
/// They set out for that bay, one after the other.
void AddDeparture(EventLinkSet &links, ConvoyBay bay, f32 delay = 0);
/// Where a lorry stands there.
Vector3 FindConvoyPlace(ConvoyBay bay, u32 lorry);
}
