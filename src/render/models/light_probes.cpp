#include "render/models/light_probes.h"

#include "core/console/print.h"
#include "core/maths/bounds.h"
#include "core/streams/primitives.h"
#include "resources/chunks/chunk_file.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <iterator>

namespace Kovra
{
static constexpr u32 kVersion = 3;
static constexpr u32 kFlags = 2;
static constexpr u32 kNearest = 6;

static LightProbeSet sProbes;
static u32 sChanges;

const LightProbeSet &GetLightProbes()
{
    return sProbes;
}

void ClearLightProbes()
{
    sProbes.ClearBuffer();
}

u32 GetLightProbeChanges()
{
    return sChanges;
}

void AddToLightProbe(u32 probe, const f32 (&light)[3][4], f32 factor)
{
    ++sChanges;
    for (u32 colour = 0; colour < 3 && probe < sProbes.GetCount(); ++colour)
    {
        for (u32 part = 0; part < 4; ++part)
        {
            sProbes[probe].mLight[colour][part] += light[colour][part] * factor;
        }
    }
}

static u32 GetSplitAxis(const LightProbe &probe)
{
    return std::min(__builtin_bit_cast(u32, probe.mPosition.y) & 3u, 2u);
}

static void SetSplitAxis(LightProbe &probe, u32 axis)
{
    probe.mPosition.y = __builtin_bit_cast(f32, (__builtin_bit_cast(u32, probe.mPosition.y) & ~3u) | axis);
}

namespace
{
/// The nearest probes so far.
struct NearestProbes
{
    const LightProbe *mProbes[kNearest];
    f32 mDistances[kNearest]; // squared
    u32 mCount = 0;
    u32 mFarthest = 0;

    bool MayHold(f32 distance) const { return mCount < kNearest || distance < mDistances[mFarthest]; }

    void Add(const LightProbe &probe, f32 distance)
    {
        if (!MayHold(distance))
        {
            return;
        }
        const u32 slot = mCount < kNearest ? mCount++ : mFarthest;
        mProbes[slot] = &probe;
        mDistances[slot] = distance;
        mFarthest = static_cast<u32>(std::max_element(mDistances, mDistances + mCount) - mDistances);
    }
};
}

static NearestProbes FindNearestProbes(const LightProbeSet &probes, const Vector3 &position)
{
    constexpr u32 kDeepest = 64; // two for each level of a tree of 32-bit numbers
    NearestProbes nearest;
    u32 stack[kDeepest];
    f32 distances[kDeepest]; // squared, to the plane behind which a probe lies
    u32 depth = 0;
    stack[depth] = 1;
    distances[depth++] = 0;
    while (depth > 0)
    {
        const u32 index = stack[--depth];
        if (!nearest.MayHold(distances[depth]))
        {
            continue;
        }
        const LightProbe &probe = probes[index];
        const Vector3 way = position - probe.mPosition;
        const f32 side = way[GetSplitAxis(probe)];
        nearest.Add(probe, Dot3(way, way));
        if (2 * index + 1 < probes.GetCount())
        {
            const u32 near = 2 * index + (side > 0);
            stack[depth] = near ^ 1;
            distances[depth++] = side * side;
            stack[depth] = near;
            distances[depth++] = 0;
        }
    }
    return nearest;
}

AmbientLight SampleLightProbes(const LightProbeSet &probes, const Vector3 &position)
{
    if (probes.GetCount() < 2)
    {
        const Vector4 fromAbove = {0, -1, 0, 0};
        return {fromAbove, fromAbove, fromAbove};
    }
    const NearestProbes nearest = FindNearestProbes(probes, position);
    Vector4 sums[3];
    f32 weights = 0;
    for (u32 i = 0; i < nearest.mCount; ++i)
    {
        const f32 weight = 1 / (nearest.mDistances[i] + 0.001f);
        weights += weight;
        for (u32 colour = 0; colour < 3; ++colour)
        {
            const f32(&light)[4] = nearest.mProbes[i]->mLight[colour];
            sums[colour] = sums[colour] + Vector4{light[1], light[2], light[3], light[0]} * weight;
        }
    }
    const f32 scale = 1 / weights;
    return {sums[0] * scale, sums[1] * scale, sums[2] * scale};
}

static bool IsSoundProbe(const LightProbe &probe)
{
    f32 values[sizeof(LightProbe) / 4];
    std::memcpy(values, &probe, sizeof(probe));
    return std::all_of(std::begin(values), std::end(values), [](f32 value) { return std::abs(value) < 1e9f; });
}

bool ReadLightProbeChunk(const ChunkHeader &header, Stream &stream)
{
    const u32 stored = header.mMore[0];
    if (header.mVersion > kVersion || !(header.mFourth & kFlags) || stored == 0)
    {
        return false;
    }
    if (header.mVersion >= 3)
    {
        ReadStreamU32(stream);
    }
    const u32 count = CheckStreamCount(stream, stored, sizeof(LightProbe));
    LightProbeSet probes;
    if (!probes.ReserveArray(count))
    {
        return false;
    }
    for (u32 i = 0; i < count; ++i)
    {
        probes.AppendToArray(ReadStreamValue<LightProbe>(stream));
    }
    if (stream.HasFailed() || !std::all_of(probes.begin(), probes.end(), IsSoundProbe))
    {
        return ConsolePrint(u"The light probes of %s are damaged", GetChunkFileName()), false;
    }
    sProbes = std::move(probes);
    return true;
}

/// Returns how many of `count` probes under a node belong to its first child. All levels but the last are full.
static u32 GetFirstChildCount(u32 count)
{
    if (count == 1)
    {
        return 0;
    }
    u32 full = 1; // a tree with so many levels less one has full - 1 probes
    while (2 * full <= count)
    {
        full *= 2;
    }
    const u32 lowest = count - (full - 1);
    return (full / 2 - 1) + std::min(lowest, full / 2);
}

static void PlaceProbes(LightProbe *probes, u32 count, DynamicArray<LightProbe> &tree, u32 index)
{
    if (count == 0)
    {
        return;
    }
    Bounds box;
    for (u32 i = 0; i < count; ++i)
    {
        box.IncludePoint(probes[i].mPosition);
    }
    const Vector3 size = box.GetHalfExtents();
    const u32 axis = size.x >= size.y && size.x >= size.z ? 0 : size.y >= size.z ? 1 : 2;
    const u32 first = GetFirstChildCount(count);
    std::nth_element(probes,
                     probes + first,
                     probes + count,
                     [axis](const LightProbe &a, const LightProbe &b)
                     { return a.mPosition[axis] < b.mPosition[axis]; });
    tree[index] = probes[first];
    SetSplitAxis(tree[index], axis);
    PlaceProbes(probes, first, tree, 2 * index);
    PlaceProbes(probes + first + 1, count - first - 1, tree, 2 * index + 1);
}

LightProbeSet MakeLightProbeTree(Span<const LightProbe> probes)
{
    // A last child without a brother would never be found: one probe stands there twice then.
    const u32 count = probes.mCount + (probes.mCount % 2 == 0 ? 1 : 0);
    LightProbeSet sorted, tree;
    if (probes.IsEmpty() || !sorted.ReserveArray(count) || !tree.ReserveArray(count + 1))
    {
        return tree;
    }
    for (u32 i = 0; i < count; ++i)
    {
        sorted.AppendToArray(probes[std::min(i, probes.mCount - 1)]);
    }
    for (u32 i = 0; i <= count; ++i)
    {
        tree.AppendToArray(probes[0]);
    }
    PlaceProbes(sorted.GetData(), count, tree, 1);
    return tree;
}

void WriteLightProbeChunk(Stream &file, const LightProbeSet &probes)
{
    BeginChunk(file, ChunkCode("GISN"), kVersion, kFlags);
    WriteStreamU32(file, probes.GetCount());
    WriteStreamU32(file, 0);
    WriteStreamBytes(file, probes.GetCount() * sizeof(LightProbe), probes.GetData());
    EndChunk(file);
}

void StartLightProbes()
{
    SetChunkReader(ChunkCode("GISN"), ReadLightProbeChunk);
}
}
