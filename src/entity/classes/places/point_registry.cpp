#include "entity/classes/places/point_registry.h"

#include "core/streams/maths_io.h"
#include "core/streams/stored_arrays.h"
#include "entity/core/volume_base.h"
#include "entity/messages/system_messages.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/state_chunks.h"

namespace Kovra
{
static constexpr u32 kOldestVersion = 3, kNewestVersion = 6;

static PointRegistry sRegistry;

const PointRegistry &GetPointRegistry()
{
    return sRegistry;
}

RegisteredPoint *PointRegistry::FindLevelRecord(u32 id) const
{
    RegisteredPoint **point = id != kNoEntity ? mById.FindHashEntry(id) : nullptr;
    return point ? *point : nullptr;
}

void ResetPointRegistry()
{
    sRegistry.mById.ClearHashTable();
    sRegistry.mPoints.ClearBuffer();
    sRegistry.mAttachedPoints.ClearBuffer();
    sRegistry.mTree.mNodes.ClearBuffer();
    sRegistry.mTree.mInnerCount = 0;
    sRegistry.mTree.mBounds = {};
}

// Chunks

/// Takes its links out of the list that all points share.
static void ReadLinks(Stream &stream, RegisteredPoint &point, const DynamicArray<u32> &links)
{
    const u32 count = ReadStreamU32(stream);
    const u32 first = count != 0 ? ReadStreamU32(stream) : 0;
    if (count > links.GetCount() || first > links.GetCount() - count || !point.mLinks.ReserveArray(count))
    {
        return stream.Fail("a point leads to nowhere");
    }
    for (u32 i = 0; i < count; ++i)
    {
        point.mLinks.AppendToArray(links[first + i]);
    }
}

static void ReadPointHead(Stream &stream, RegisteredPoint &point, const DynamicArray<u32> &links)
{
    point.mKind = ReadStreamU32(stream);
    point.mWeight = ReadStreamF32(stream);
    point.mVectors[0] = ReadVector3(stream);
    point.mVectors[1] = ReadVector3(stream);
    point.mId = ReadStreamU32(stream);
    ReadLinks(stream, point, links);
}

static void ReadPointTail(Stream &stream, RegisteredPoint &point, u32 version)
{
    point.mPosition = version >= 5 ? ReadVector3(stream) : Vector3();
    point.mState = version >= 6 ? ReadStreamU32(stream) : 1;
}

static bool ReadPointChunk(const ChunkHeader &header, Stream &stream)
{
    const u32 version = header.mVersion;
    if (version < kOldestVersion || version > kNewestVersion)
    {
        return false;
    }
    ResetPointRegistry();
    DynamicArray<u32> links;
    ReadStoredArray(stream, links);
    const auto readPoint = [&]
    {
        RegisteredPoint point;
        ReadPointHead(stream, point, links);
        ReadPointTail(stream, point, version);
        return point;
    };
    const auto readAttached = [&]
    {
        AttachedPoint point;
        ReadPointHead(stream, point, links);
        point.mEntity = ReadStreamU32(stream);
        point.mMoreVectors[0] = ReadVector3(stream);
        point.mMoreVectors[1] = ReadVector3(stream);
        ReadPointTail(stream, point, version);
        return point;
    };
    ReadStoredArray(stream, sRegistry.mPoints, 40, readPoint);
    if (version >= 4)
    {
        ReadStoredArray(stream, sRegistry.mAttachedPoints, 68, readAttached);
    }
    sRegistry.mTree.Read(stream);
    if (stream.HasFailed())
    {
        ResetPointRegistry();
        return false;
    }
    for (RegisteredPoint &point : sRegistry.mPoints)
    {
        sRegistry.mById.InsertHashEntry(point.mId, &point);
    }
    for (AttachedPoint &point : sRegistry.mAttachedPoints)
    {
        sRegistry.mById.InsertHashEntry(point.mId, &point);
    }
    return true;
}

static void WritePointHead(Stream &stream, const RegisteredPoint &point, u32 &firstLink)
{
    WriteStreamU32(stream, point.mKind);
    WriteStreamF32(stream, point.mWeight);
    WriteStreamVector3(stream, point.mVectors[0]);
    WriteStreamVector3(stream, point.mVectors[1]);
    WriteStreamU32(stream, point.mId);
    WriteStreamU32(stream, point.mLinks.GetCount());
    if (!point.mLinks.IsEmpty())
    {
        WriteStreamU32(stream, firstLink);
        firstLink += point.mLinks.GetCount();
    }
}

static void WritePointTail(Stream &stream, const RegisteredPoint &point)
{
    WriteStreamVector3(stream, point.mPosition);
    WriteStreamU32(stream, point.mState);
}

/// Free points first, then those on entities.
template <class Visit>
static void VisitPoints(const PointRegistry &registry, Visit &&visit)
{
    for (const RegisteredPoint &point : registry.mPoints)
    {
        visit(point);
    }
    for (const AttachedPoint &point : registry.mAttachedPoints)
    {
        visit(point);
    }
}

void WritePointChunk(const PointRegistry &registry, Stream &file)
{
    BeginChunk(file, ChunkCode("ATRT"), kNewestVersion, 0);
    u32 links = 0;
    VisitPoints(registry, [&links](const RegisteredPoint &point) { links += point.mLinks.GetCount(); });
    WriteStreamU32(file, links);
    VisitPoints(registry,
                [&file](const RegisteredPoint &point)
                { WriteStreamBytes(file, point.mLinks.GetCount() * sizeof(u32), point.mLinks.GetData()); });
    u32 firstLink = 0;
    WriteStreamU32(file, registry.mPoints.GetCount());
    for (const RegisteredPoint &point : registry.mPoints)
    {
        WritePointHead(file, point, firstLink);
        WritePointTail(file, point);
    }
    WriteStreamU32(file, registry.mAttachedPoints.GetCount());
    for (const AttachedPoint &point : registry.mAttachedPoints)
    {
        WritePointHead(file, point, firstLink);
        WriteStreamU32(file, point.mEntity);
        WriteStreamVector3(file, point.mMoreVectors[0]);
        WriteStreamVector3(file, point.mMoreVectors[1]);
        WritePointTail(file, point);
    }
    registry.mTree.Write(file);
    EndChunk(file);
}

// Saved states

template <class Point>
static void WriteStates(Stream &stream, const DynamicArray<Point> &points)
{
    WriteStreamU32(stream, points.GetCount());
    for (const Point &point : points)
    {
        WriteStreamU32(stream, point.mState);
    }
}

static void WriteLevelRecordState(Stream &stream)
{
    BeginChunk(stream, ChunkCode("ATIG"), 0, 0);
    WriteStates(stream, sRegistry.mPoints);
    WriteStates(stream, sRegistry.mAttachedPoints);
    EndChunk(stream);
}

/// Reads the states of the same level's points. Changes nothing and returns false if a count differs.
static bool ReadPointStateChunk(const ChunkHeader &header, Stream &stream)
{
    DynamicArray<u32> states, attachedStates;
    ReadStoredArray(stream, states);
    ReadStoredArray(stream, attachedStates);
    if (header.mVersion != 0 || stream.HasFailed() || states.GetCount() != sRegistry.mPoints.GetCount() ||
        attachedStates.GetCount() != sRegistry.mAttachedPoints.GetCount())
    {
        return false;
    }
    for (u32 i = 0; i < states.GetCount(); ++i)
    {
        sRegistry.mPoints[i].mState = states[i];
    }
    for (u32 i = 0; i < attachedStates.GetCount(); ++i)
    {
        sRegistry.mAttachedPoints[i].mState = attachedStates[i];
    }
    return true;
}

// Messages

/// The words behind a payload's fixed part. Null when there are fewer than it says.
template <class Payload>
static const u32 *GetWordsBehind(const EntityMessage &message, u32 count)
{
    const u32 room = (message.mPayloadSize - u32(sizeof(Payload))) / u32(sizeof(u32));
    return count <= room ? reinterpret_cast<const u32 *>(message.GetPayload<Payload>() + 1) : nullptr;
}

static bool SetRecordBits(const EntityMessage &message)
{
    const auto *change = message.GetPayload<LevelRecordsPayload>();
    const u32 *ids = change ? GetWordsBehind<LevelRecordsPayload>(message, change->mCount) : nullptr;
    for (u32 i = 0; ids && i < change->mCount; ++i)
    {
        if (RegisteredPoint *point = sRegistry.FindLevelRecord(ids[i]))
        {
            point->mState = (change->mMask & change->mBits) | (point->mState & ~change->mMask);
        }
    }
    return true;
}

static bool SetRecordLinks(const EntityMessage &message)
{
    const auto *change = message.GetPayload<LevelRecordWordsPayload>();
    const u32 *links = change ? GetWordsBehind<LevelRecordWordsPayload>(message, change->mCount) : nullptr;
    RegisteredPoint *point = links ? sRegistry.FindLevelRecord(change->mRecord) : nullptr;
    if (point && point->mLinks.ReserveArray(change->mCount))
    {
        point->mLinks.TruncateArray(0);
        for (u32 i = 0; i < change->mCount; ++i)
        {
            point->mLinks.AppendToArray(links[i]);
        }
    }
    return true;
}

void CreatePointRegistry()
{
    ResetPointRegistry();
    SetChunkReader(ChunkCode("ATRT"), ReadPointChunk);
    SetStateChunkReader(ChunkCode("ATIG"), ReadPointStateChunk);
    SetStateChunkWriter(ChunkCode("ATIG"), WriteLevelRecordState);
    SetEngineMessageHandler(MessageId::SetLevelRecords, SetRecordBits);
    SetEngineMessageHandler(MessageId::SetLevelRecordWords, SetRecordLinks);
}
}
