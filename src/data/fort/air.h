#pragma once

#include "core/types.h"

namespace Kovra
{
class Stream;

/// How the air differs from place to place: smoke in the hall, damp in the cellar, mist over the ravine, and what
/// drifts about outside.
void WriteAir(Stream &file, EntityId firstId);
}
