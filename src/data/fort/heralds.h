#pragma once

#include "core/types.h"

#include <vector>

namespace Kovra
{
class Stream;
struct PhononData;

/// Sounds that announce attackers from each side: a howl out of the mist, knocking below, stones falling from the wall,
/// a bell on the road. Also the horn of the column. The level switches their phonons.
void WriteHeralds(Stream &file, std::vector<PhononData> &phonons);
}
