#pragma once

#include "data/level/plan.h"

namespace Kovra
{
/// Adds a piece, except for the parts that AddBlocks builds.
void AddPiece(WorldMesh &mesh, const Piece &piece);

/// Adds a lamp's model, without its light and a lantern's glass.
void AddLamp(WorldMesh &mesh, const PlanLamp &lamp);
void AddLanternGlass(WorldMesh &mesh, const Vector3 &flame, Stuff glass = Stuff::LampGlass);
}
