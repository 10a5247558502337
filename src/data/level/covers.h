#pragma once

namespace Kovra
{
class Stream;
struct NavGraph;

/// Writes cover points wherever a low wall is near the graph. The level's collision must be loaded.
void WriteCovers(const NavGraph &graph, Stream &file);
}
