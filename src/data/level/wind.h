#pragma once

#include "core/types.h"

namespace Kovra
{
class DataSet;
class Stream;
struct Vector3;

/// Writes gusts over a whole level, in addition to the steady breeze. In matches the host sets their strength.
void WriteWind(Stream &file, EntityId id, const Vector3 &direction);
void AddWindBlueprints(DataSet &data);
}
