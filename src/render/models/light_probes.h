#pragma once

// Light probes: the light on moving things, measured at many places of a level when its data was made. Between probes
// it is the mean of the nearest six.

#include "core/containers/dynamic_array.h"
#include "render/materials/material_drawing.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

/// Same layout as in data files. The lowest two bits of y are the axis that splits the tree under the probe.
struct LightProbe
{
    Vector3 mPosition;
    f32 mLight[3][4]; // red, green, blue: constant, x, y, z
};
static_assert(sizeof(LightProbe) == 60);

/// A tree without pointers: the children of probe i are 2 i and 2 i + 1. The first probe is unused.
using LightProbeSet = DynamicArray<LightProbe>;

/// Returns the level's probes. Main thread.
const LightProbeSet &GetLightProbes();
/// Call it when a level is unloaded.
void ClearLightProbes();
/// Adds the light of a lamp that has changed. Does nothing if there is no such probe.
void AddToLightProbe(u32 probe, const f32 (&light)[3][4], f32 factor);

/// Changes whenever probes change: light that was sampled before may be out of date.
u32 GetLightProbeChanges();

/// Returns white light from above if there are no probes.
AmbientLight SampleLightProbes(const LightProbeSet &probes, const Vector3 &position);

bool ReadLightProbeChunk(const ChunkHeader &header, Stream &stream);
/// Builds the tree from probes in any order. Returns an empty set without probes or if out of memory.
LightProbeSet MakeLightProbeTree(Span<const LightProbe> probes);
void WriteLightProbeChunk(Stream &file, const LightProbeSet &probes);

/// Start-up: registers the reader.
void StartLightProbes();
}
