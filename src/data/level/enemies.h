#pragma once

namespace Kovra
{
class Stream;

/// Who waits in the fort when the player arrives.
void WriteEnemies(Stream &file);
}
