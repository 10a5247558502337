#pragma once

#include "core/types.h"

namespace Kovra
{
class DataSet;
class Stream;

/// What one can take.
void WritePickups(Stream &file);
/// And what it is.
void AddPropBlueprints(DataSet &data);
}
