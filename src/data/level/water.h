#pragma once

// Water that flows in the open: one sees its bed, and the evening sky in it.

namespace Kovra
{
class Stream;
struct MaterialRecord;

void FillWater(MaterialRecord &material);
void WriteMirroredSky(Stream &file);
}
