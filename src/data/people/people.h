#pragma once

// The people of the game. Each is a figure; AddPeople writes their models, materials and clips.

#include "data/people/figure.h"

namespace Kovra
{
Figure MakeSoldier();
}
