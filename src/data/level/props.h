#pragma once

#include "core/types.h"

namespace Kovra
{
class DataSet;
class Stream;

/// The models of the loose things, and the things themselves.
void WriteProps(Stream &file);
/// What one can take.
void WritePickups(Stream &file);
/// What they are made of.
void AddPropBlueprints(DataSet &data);
}
