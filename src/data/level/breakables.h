#pragma once

#include "core/types.h"

#include <string>

namespace Kovra
{
class DataSet;
class Stream;
class WorldMesh;
struct LightDefinition;
struct Vector3;

/// A model around the origin, with one bone.
void WriteSolid(Stream &file, const std::string &name, const WorldMesh &solid);

/// Barrels, crates and window panes, which break: their models, what they are made from, and the things themselves.
void WriteBreakables(Stream &file);
/// How heavy they are, and what they sound like.
void AddBreakableBlueprints(DataSet &data);

/// What all lanterns are made from. light: that one of them gives.
void WriteLanternParts(Stream &file, const LightDefinition &light);
/// The glass with the light inside. The iron belongs to the level.
void WriteLantern(Stream &file, EntityId id, const Vector3 &flame);
}
