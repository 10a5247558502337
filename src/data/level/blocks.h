#pragma once

#include "core/maths/bounds.h"
#include "data/level/plan.h"

namespace Kovra
{
class Stream;

Bounds GetWorldBounds(const PlanBox &box);

/// What hides other things: boxes that stand a little inside the blocks and turrets.
void WriteOccluders(Stream &file, Span<const Piece> pieces);

/// Joins the blocks among the pieces and carves the hollows out of them. Only what borders on air becomes a face.
void AddBlocks(WorldMesh &mesh, Span<const Piece> pieces);
}
