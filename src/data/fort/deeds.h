#pragma once

#include "core/types.h"

#include <vector>

namespace Kovra
{
class Stream;
struct PhononData;

/// Sounds of actions with the oil, the lamp and the gate. The level switches their phonons.
void WriteDeeds(Stream &file, std::vector<PhononData> &phonons);
}
