#pragma once

namespace Kovra
{
class ChunkFileWriter;

/// The trees of those who come for the lamp: they fight like others of their kind, and go on to it.
void WriteAttackTrees(ChunkFileWriter &file);
}
