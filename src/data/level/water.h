#pragma once

// Flowing water outdoors, with a visible bed and a reflection of the sky.

namespace Kovra
{
class Stream;
struct LevelLight;
struct MaterialRecord;

void FillWater(MaterialRecord &material);
/// Writes the sky that the water reflects. Needed in each level with such water.
void WriteMirroredSky(Stream &file, const LevelLight &light);
}
