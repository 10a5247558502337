#pragma once

#include "core/types.h"

#include <vector>

namespace Kovra
{
class Stream;
struct PhononData;

/// What is heard from the side from which somebody comes: a howl out of the mist, knocking below, stones that fall from
/// the wall, a bell on the road; and the horn of the column. The level switches their phonons.
void WriteHeralds(Stream &file, std::vector<PhononData> &phonons);
}
