#pragma once

namespace Kovra
{
class Stream;

/// Sounds of the gate on its chains, of a bursting wall and of a falling roof.
void WriteSiegeSounds(Stream &file);
}
