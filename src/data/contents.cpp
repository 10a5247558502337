#include "data/data_set.h"

namespace Kovra
{
#define X(function) void function(DataSet &data);
#include "data/contents.inc"
#undef X

void AddAllContents([[maybe_unused]] DataSet &data)
{
#define X(function) function(data);
#include "data/contents.inc"
#undef X
}
}
