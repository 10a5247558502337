#include "resources/levels/stop_points.h"

#include "core/containers/dynamic_array.h"
#include "core/containers/resize_array.h"
#include "core/streams/maths_io.h"
#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
#include "core/text/name_hash.h"
#include "resources/chunks/chunk_file.h"

#include <algorithm>

namespace Kovra
{
namespace
{
struct StopSet
{
    NameHash mName = 0;
    DynamicArray<StopPoint> mPoints;
};

constexpr u32 kNewestVersion = 3;
constexpr u32 kMostPoints = 1024; // of a set

DynamicArray<StopSet> sSets;
NameHash sCurrentSet;
}

static StopSet *FindSet(NameHash name)
{
    for (StopSet &set : sSets)
    {
        if (set.mName == name)
        {
            return &set;
        }
    }
    return nullptr;
}

Span<const StopPoint> GetStopPoints(NameHash set)
{
    const StopSet *found = FindSet(set);
    return found ? Span<const StopPoint>(found->mPoints.GetData(), found->mPoints.GetCount()) : Span<const StopPoint>();
}

void ClearStopSets()
{
    sSets.ClearBuffer();
    sCurrentSet = 0;
}

bool ReadStopSetChunk(const ChunkHeader &, Stream &stream)
{
    char name[256];
    ReadStreamString(stream, name, sizeof(name));
    sCurrentSet = HashName(name);
    if (stream.HasFailed())
    {
        return false;
    }
    return FindSet(sCurrentSet) || sSets.GrowAndAppend({sCurrentSet, DynamicArray<StopPoint>()});
}

bool ReadStopPointChunk(const ChunkHeader &header, Stream &stream)
{
    const u32 index = header.mVersion >= 2 ? ReadStreamU32(stream) : 0;
    MemoryStream place(header.mMore, sizeof(header.mMore));
    StopPoint point;
    point.mOrientation = ReadMatrix3x3(place);
    point.mPosition = ReadVector3(place);
    point.mValue = header.mVersion >= kNewestVersion ? ReadStreamU32(stream) : 0;
    StopSet *set = FindSet(sCurrentSet);
    if (stream.HasFailed() || !set || index >= kMostPoints ||
        !ResizeArray(set->mPoints, std::max(index + 1, set->mPoints.GetCount())))
    {
        return false;
    }
    set->mPoints[index] = point;
    return true;
}

void WriteStopPoints(Stream &stream, const char *set, Span<const StopPoint> points)
{
    BeginChunk(stream, ChunkCode("EMOD"), 0, 0);
    WriteStreamU32(stream, 0);
    WriteStreamString(stream, set);
    EndChunk(stream);
    for (u32 index = 0; index < points.mCount; ++index)
    {
        BeginChunk(stream, ChunkCode("STPS"), kNewestVersion, 0);
        WriteMatrix3x3(stream, points[index].mOrientation);
        WriteStreamVector3(stream, points[index].mPosition);
        WriteStreamU32(stream, index);
        WriteStreamU32(stream, points[index].mValue);
        EndChunk(stream);
    }
}
}
