#pragma once

namespace Kovra
{
/// Each frame of a level, on the host. Friends come back, or are helped up, as long as one of them stands. When nobody
/// does it is the end for all.
void UpdateLastFriend();
}
