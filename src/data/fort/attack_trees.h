#pragma once

namespace Kovra
{
class ChunkFileWriter;

/// Writes the behaviour trees of the lamp's attackers: they fight like others of their kind, and advance to the lamp.
void WriteAttackTrees(ChunkFileWriter &file);
}
