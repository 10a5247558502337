#pragma once

namespace Kovra
{
class Stream;

/// Where marksmen stand: beside the road, over the bridge. Their trees name the first ones.
void WriteSniperPoints(Stream &file);
}
