#pragma once

// The weapons of the game. The origin of each is its grip; the muzzle points along +z.

#include "data/people/figure.h"

namespace Kovra
{
Figure MakeRifle();
}
