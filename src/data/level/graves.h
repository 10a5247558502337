#pragma once

#include "core/maths/vector.h"
#include "core/types.h"

namespace Kovra
{
class Stream;
class WorldMesh;
struct EventLinkSet;

/// Where those lie whom the garrison has still buried, on the ground of the yard. In the last attack they come out.
Span<const Vector3> GetGraves();

void AddGraves(WorldMesh &mesh);
/// The earth that they throw up.
void WriteGraves(Stream &file);

/// The earth stirs for a moment. delay: seconds.
void AddStirring(EventLinkSet &links, u32 grave, f32 delay = 0);
void AddStirringOfAll(EventLinkSet &links);
}
