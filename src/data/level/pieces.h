#pragma once

#include "data/level/plan.h"

namespace Kovra
{
/// All but what AddBlocks makes of it.
void AddPiece(WorldMesh &mesh, const Piece &piece);

/// What one sees of a lamp, without its light and the glass of a lantern.
void AddLamp(WorldMesh &mesh, const PlanLamp &lamp);
void AddLanternGlass(WorldMesh &mesh, const Vector3 &flame, Stuff glass = Stuff::LampGlass);
}
