#include "physics/collision/surface.h"

namespace Kovra
{
static SurfaceFlagsLookup sLookup = nullptr;

void SetSurfaceFlagsLookup(SurfaceFlagsLookup lookup)
{
    sLookup = lookup;
}

u16 GetSurfaceFlags(NameHash material)
{
    return sLookup ? sLookup(material) : 0;
}
}
