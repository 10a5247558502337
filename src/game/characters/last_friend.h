#pragma once

namespace Kovra
{
/// Each frame of a level, on the host: ends a co-op game when no player is left standing. As long as one is, the others
/// respawn or are revived.
void UpdateLastFriend();
}
