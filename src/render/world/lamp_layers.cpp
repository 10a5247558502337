#include "render/world/lamp_layers.h"

#include "core/streams/maths_io.h"
#include "core/streams/stored_arrays.h"
#include "render/models/light_probes.h"
#include "render/world/world_geometry.h"
#include "resources/chunks/chunk_file.h"

#include <utility>

namespace Kovra
{
namespace
{
constexpr u32 kVersion = 0;
constexpr u32 kChunk = ChunkCode("LMPL");

struct LoadedLayer
{
    LampLayer mLayer;
    bool mIsLit = true;
};

DynamicArray<LoadedLayer> sLayers;
bool sHasChanged = false;
}

/// Things that move see the same lamp.
static void AddToProbes(const LampLayer &layer, f32 factor)
{
    for (const LampProbe &probe : layer.mProbes)
    {
        AddToLightProbe(probe.mProbe, probe.mLight, factor);
    }
}

static void Switch(LoadedLayer &layer, bool isLit)
{
    if (layer.mIsLit != isLit)
    {
        layer.mIsLit = isLit;
        AddToProbes(layer.mLayer, isLit ? 1 : -1);
        sHasChanged = true;
    }
}

void SetLampLit(const Vector3 &place, bool isLit)
{
    constexpr f32 kSamePlace = 0.05f; // metres
    for (LoadedLayer &layer : sLayers)
    {
        if (Length3(layer.mLayer.mPlace - place) < kSamePlace)
        {
            Switch(layer, isLit);
        }
    }
}

void DarkenLamps()
{
    for (LoadedLayer &layer : sLayers)
    {
        Switch(layer, false);
    }
}

void UnloadLampLayers()
{
    sLayers.ClearBuffer();
    sHasChanged = false;
}

static void TakeAway(DynamicArray<u32> &colours, const LampVertex &vertex)
{
    if (vertex.mVertex >= colours.GetCount())
    {
        return;
    }
    u32 &colour = colours[vertex.mVertex];
    for (u32 channel = 0; channel < 3; ++channel)
    {
        const u32 shift = channel * 8, whole = colour >> shift & 255;
        const u32 part = vertex.mLight[channel] < whole ? vertex.mLight[channel] : whole;
        colour -= part << shift;
    }
}

void UpdateLampLayers()
{
    const WorldInstanceSet &world = GetWorldInstances();
    DynamicArray<u32> colours;
    if (!std::exchange(sHasChanged, false) || world.mVertexBuffers.IsEmpty() ||
        !colours.CopyArray(world.mVertexBuffers[0].mColours))
    {
        return;
    }
    bool isAnyDark = false;
    for (const LoadedLayer &layer : sLayers)
    {
        isAnyDark = isAnyDark || !layer.mIsLit;
        const u32 count = layer.mIsLit ? 0 : layer.mLayer.mVertices.GetCount();
        for (u32 i = 0; i < count; ++i)
        {
            TakeAway(colours, layer.mLayer.mVertices[i]);
        }
    }
    SetWorldColours({colours.GetData(), isAnyDark ? colours.GetCount() : 0});
}

static LampLayer ReadLayer(Stream &stream)
{
    LampLayer layer;
    layer.mPlace = ReadVector3(stream);
    ReadStoredArray(stream, layer.mVertices, sizeof(LampVertex), [&] { return ReadStreamValue<LampVertex>(stream); });
    const auto readProbe = [&]
    {
        LampProbe probe;
        probe.mProbe = ReadStreamU32(stream);
        for (f32(&colour)[4] : probe.mLight)
        {
            for (f32 &value : colour)
            {
                value = ReadStreamFiniteF32(stream);
            }
        }
        return probe;
    };
    ReadStoredArray(stream, layer.mProbes, sizeof(LampProbe), readProbe);
    return layer;
}

static bool ReadLampChunk(const ChunkHeader &header, Stream &stream)
{
    if (header.mVersion != kVersion)
    {
        return false;
    }
    UnloadLampLayers();
    ReadStoredArray(stream, sLayers, 20, [&] { return LoadedLayer{ReadLayer(stream)}; });
    if (stream.HasFailed())
    {
        UnloadLampLayers();
    }
    return !stream.HasFailed();
}

void WriteLampLayers(Stream &file, Span<const LampLayer> layers)
{
    BeginChunk(file, kChunk, kVersion, 0);
    WriteStreamU32(file, layers.mCount);
    for (const LampLayer &layer : layers)
    {
        WriteStreamVector3(file, layer.mPlace);
        WriteStreamU32(file, layer.mVertices.GetCount());
        WriteStreamBytes(file, layer.mVertices.GetCount() * sizeof(LampVertex), layer.mVertices.GetData());
        WriteStreamU32(file, layer.mProbes.GetCount());
        WriteStreamBytes(file, layer.mProbes.GetCount() * sizeof(LampProbe), layer.mProbes.GetData());
    }
    EndChunk(file);
}

void InitLampLayers()
{
    SetChunkReader(kChunk, ReadLampChunk);
}
}
