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
/// Who walks with it does so as long as this entity is there.
inline constexpr EntityId kCartEscortId = 2797;

/// The part of the bridge that can fall.
void WriteSpan(Stream &file, LinkSets &links);
/// The powder cart of the last attack, which brings it down.
void WriteCart(Stream &file, LinkSets &links);
void AddCartBlasts(DataSet &data);
/// It sets out.
void AddStartOfCart(EventLinkSet &links);

/// The span as what people walk on, while ways are looked for. Later it is a thing of its own.
void AddSpan(WorldMesh &mesh);
}
