#pragma once

#include "core/types.h"

namespace Kovra
{
class DataSet;
class Stream;
struct Vector3;

/// Gusts over a whole level, besides the steady breeze. In matches their host says how strong they are.
void WriteWind(Stream &file, EntityId id, const Vector3 &direction);
void AddWindBlueprints(DataSet &data);
}
