#pragma once

// The physical classes of materials. Each is a blueprint that sets how much sound the surface blocks.

#include "data/level/stuff.h"

namespace Kovra
{
/// For MaterialRecord::mPhysicalClass.
NameHash GetPhysicalClass(Stuff stuff);
}
