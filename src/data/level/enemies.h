#pragma once

namespace Kovra
{
class LinkSets;
class Stream;

/// Who waits in the fort when the player arrives.
void WriteEnemies(Stream &file, LinkSets &links);
}
