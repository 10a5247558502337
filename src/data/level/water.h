#pragma once

// Water that flows in the open: one sees its bed, and the sky in it.

namespace Kovra
{
class Stream;
struct LevelLight;
struct MaterialRecord;

void FillWater(MaterialRecord &material);
/// For each level with such water: what it mirrors there.
void WriteMirroredSky(Stream &file, const LevelLight &light);
}
