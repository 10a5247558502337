#pragma once

#include "core/types.h"

namespace Kovra
{
class Stream;

/// Where the player starts two people look over at the fort, and one of them goes. next: is triggered then.
void WriteOpening(Stream &file, EntityId next);
}
