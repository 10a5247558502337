/*
 * Gets material flags through a lookup that can be set, and counts surface changes in an atomic
 * that several threads may raise.
 */
#include "physics/collision/surface.h"

#include <atomic>

namespace Kovra
{
static SurfaceFlagsLookup sLookup = nullptr;
static std::atomic<u32> sRevision = 0;

void SetSurfaceFlagsLookup(SurfaceFlagsLookup lookup)
{
    sLookup = lookup;
}

u16 GetSurfaceFlags(NameHash material)
{
    return sLookup ? sLookup(material) : 0;
}

u32 GetSurfaceRevision()
{
    return sRevision;
}

void RaiseSurfaceRevision()
{
    ++sRevision;
}
}
