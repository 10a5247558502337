#pragma once

namespace Kovra
{
class Stream;

/// The gate on its chains, a wall that bursts, a roof that comes down.
void WriteSiegeSounds(Stream &file);
}
