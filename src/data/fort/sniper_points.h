#pragma once

namespace Kovra
{
class Stream;

/// The marksmen's places: beside the road and over the bridge. Their trees name the first ones.
void WriteSniperPoints(Stream &file);
}
