#pragma once

#include "core/maths/bounds.h"
#include "data/level/plan.h"

namespace Kovra
{
class Stream;

Bounds GetWorldBounds(const PlanBox &box);

/// Writes occluders: boxes slightly smaller than the blocks and turrets.
void WriteOccluders(Stream &file, Span<const Piece> pieces);

/// Joins the blocks and carves the hollows out of them. Only surfaces that face open space become faces.
void AddBlocks(WorldMesh &mesh, Span<const Piece> pieces);
}
