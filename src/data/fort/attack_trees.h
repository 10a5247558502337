#pragma once

namespace Kovra
{
class ChunkFileWriter;

inline constexpr char kLurkingMind[] = "Sleeper.Lurking";

/// Writes the behaviour trees of the lamp's attackers: they fight like others of their kind, and advance to the lamp.
/// Also writes that of sleepers who don't leave the yard.
void WriteAttackTrees(ChunkFileWriter &file);
}
