#pragma once

#include "core/types.h"

namespace Kovra
{
class Stream;

/// Local differences of the air: smoke in the hall, damp in the cellar, mist over the ravine, and floating particles
/// outside.
void WriteAir(Stream &file, EntityId firstId);
}
