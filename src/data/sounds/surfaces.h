#pragma once

// The physical classes of materials. Each is a blueprint that says how much of a sound such a surface keeps back.

#include "data/level/stuff.h"

namespace Kovra
{
/// For MaterialRecord::mPhysicalClass.
NameHash GetPhysicalClass(Stuff stuff);
}
