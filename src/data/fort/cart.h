#pragma once

#include "core/types.h"

namespace Kovra
{
class DataSet;
class LinkSets;
class Stream;
class WorldMesh;
struct EventLinkSet;

inline constexpr EntityId kCartId = 2795, kSpanId = 2796;
/// Its escort walks with it as long as this entity exists.
inline constexpr EntityId kCartEscortId = 2797;

/// The part of the bridge that can collapse.
void WriteSpan(Stream &file, LinkSets &links);
/// The powder cart of the last attack, which destroys the bridge.
void WriteCart(Stream &file, LinkSets &links);
void AddCartBlasts(DataSet &data);
/// Starts the cart.
void AddStartOfCart(EventLinkSet &links);

/// Adds the span as walkable ground while the navigation graph is built. In the game it is an object of its own.
void AddSpan(WorldMesh &mesh);
}
