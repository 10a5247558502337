#pragma once

#include "core/types.h"

namespace Kovra
{
class Stream;

/// Opening scene: at the player's start two people look over at the fort, and one of them leaves. next: triggered at
/// its end.
void WriteOpening(Stream &file, EntityId next);
}
