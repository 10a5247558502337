#pragma once

namespace Kovra
{
class Stream;
struct NavGraph;

/// Cover points wherever a low wall stands near the graph. The level's collision must be loaded.
void WriteCovers(const NavGraph &graph, Stream &file);
}
