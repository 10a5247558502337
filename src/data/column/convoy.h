#pragma once

// Three lorries that drive from the south of the valley to the fort, from bay to bay (valley.h). Each has its own path,
// so that no wreck blocks the others.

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
inline constexpr EntityId kFirstConvoyRiderId = 2310; // eight for each lorry
inline constexpr EntityId kFirstLorryLeftId = 4320;   // each exists until its lorry is lost

enum class ConvoyBay : u8
{
    Start,
    Ford,
    Sawmill,
    Quarry,
    Fort,
};

/// arrivals: fired when a lorry reaches the bay, by ConvoyBay. alarms: fired when the lorry is damaged. loss: fired
/// when a lorry is lost.
void WriteConvoy(Stream &file, LinkSets &links, const NavGraph &ways, EventLinkSet (&&arrivals)[kConvoyBays],
                 EventLinkSet (&&alarms)[kConvoyLorries], EventLinkSet &&loss);
/// Adds the fighting comrades on the bed of the last lorry.
void AddComrades(DataSet &data, ChunkFileWriter &file);
/// Restores the health of the remaining lorries, so that a checkpoint never starts with one about to be lost.
void AddRepairs(EventLinkSet &links);
/// Sets whether the lorries can be damaged while they wait.
void SwitchDanger(EventLinkSet &links, bool isThere);
/// Sends the lorries to a bay, one after the other.
void AddDeparture(EventLinkSet &links, ConvoyBay bay, f32 delay = 0);
/// Returns where a lorry parks in a bay.
Vector3 FindConvoyPlace(ConvoyBay bay, u32 lorry);
}
