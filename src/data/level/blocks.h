#pragma once

#include "core/maths/bounds.h"
#include "data/level/fort_plan.h"

namespace Kovra
{
Bounds GetWorldBounds(const PlanBox &box);

/// Joins the blocks among the pieces and carves the hollows out of them. Only what borders on air becomes a face.
void AddBlocks(WorldMesh &mesh, Span<const Piece> pieces);
}
