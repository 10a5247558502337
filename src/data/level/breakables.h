#pragma once

#include "core/types.h"

namespace Kovra
{
class DataSet;
class Stream;
struct LightDefinition;
struct Vector3;

/// Barrels, crates and window panes, which break: their models, what they are made from, and the things themselves.
void WriteBreakables(Stream &file);
/// How heavy they are, and what they sound like.
void AddBreakableBlueprints(DataSet &data);

/// What all lanterns are made from. light: that one of them gives.
void WriteLanternParts(Stream &file, const LightDefinition &light);
/// The glass with the light inside. The iron belongs to the level.
void WriteLantern(Stream &file, EntityId id, const Vector3 &flame);
}
