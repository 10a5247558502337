#pragma once

#include "core/types.h"

namespace Kovra
{
class Stream;

/// Where the player starts two people look over at the fort, and one of them goes.
void WriteOpening(Stream &file);
}
