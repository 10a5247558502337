#pragma once

// The light that falls on things that move, measured at many places of a level when its data was made. Between them it
// is the mean of the nearest six.

#include "core/containers/dynamic_array.h"
#include "render/materials/material_drawing.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

/// As in data files. Of the y's 32 bits the lowest two are the axis by which the tree under the probe is split.
struct LightProbe
{
    Vector3 mPosition;
    f32 mLight[3][4]; // red, green, blue: constant, x, y, z
};
static_assert(sizeof(LightProbe) == 60);

/// A tree without pointers: the children of probe i are 2 i and 2 i + 1. The first probe doesn't count.
using LightProbeSet = DynamicArray<LightProbe>;

/// The level's. Main thread.
const LightProbeSet &GetLightProbes();
/// When a level goes.
void ClearLightProbes();
/// A lamp that it was made with has changed. Nothing happens without such a probe.
void AddToLightProbe(u32 probe, const f32 (&light)[3][4], f32 factor);

/// Another number than before: what was sampled may be lit otherwise now.
u32 GetLightProbeChanges();

/// Without probes all is lit white from above.
AmbientLight SampleLightProbes(const LightProbeSet &probes, const Vector3 &position);

bool ReadLightProbeChunk(const ChunkHeader &header, Stream &stream);
/// Of probes in any order. Empty without any, and without memory.
LightProbeSet MakeLightProbeTree(Span<const LightProbe> probes);
void WriteLightProbeChunk(Stream &file, const LightProbeSet &probes);

/// Start-up: enters the reader.
void StartLightProbes();
}
