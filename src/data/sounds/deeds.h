#pragma once

#include "core/types.h"

#include <vector>

namespace Kovra
{
class Stream;
struct PhononData;

/// What people do with things: what is taken, what breaks, and the oil, the lamp and the gate, whose phonons the level
/// switches.
void WriteDeeds(Stream &file, std::vector<PhononData> &phonons);
}
