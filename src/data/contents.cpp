#include "data/data_set.h"

#include "resources/textures/texture_table.h"

namespace Kovra
{
#define X(function) void function(DataSet &data);
#include "data/contents.inc"
#undef X

void AddAllContents(DataSet &data)
{
    InitTextureTable(); // objects that are written hold their textures by index
#define X(function) function(data);
#include "data/contents.inc"
#undef X
    ReleaseAllTextures();
}
}
