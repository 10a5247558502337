#include "entity/classes/places/point_registry.h"

#include "core/streams/record_fields.h"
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
/// The links of all points stand together, in front of them.
struct StoredLinks
{
    DynamicArray<u32> mIds; // only while reading
    u32 mNext = 0;          // while writing: where those of the next point begin
};

static void TakeLinks(RecordFields &fields, RegisteredPoint &point, u32 first, u32 count, const StoredLinks &links)
{
    const u32 all = links.mIds.GetCount();
    if (count > all || first > all - count || !point.mLinks.ReserveArray(count))
    {
        return fields.Fail("a point leads to nowhere");
    }
    for (u32 i = 0; i < count; ++i)
    {
        point.mLinks.AppendToArray(links.mIds[first + i]);
    }
}

static void TransferPointHead(RecordFields &fields, const RegisteredPoint &point, StoredLinks &links)
{
    fields(point.mKind, point.mWeight, point.mVectors, point.mId);
    const u32 count = fields.Value(point.mLinks.GetCount());
    const u32 first = count != 0 ? fields.Value(links.mNext) : 0;
    links.mNext += count;
    if (fields.IsReading())
    {
        TakeLinks(fields, fields.Edit(point), first, count, links);
    }
}

static void TransferPoints(RecordFields &fields, const PointRegistry &registry, u32 version, StoredLinks &links)
{
    const auto transferPlace = [&](const RegisteredPoint &point)
    {
        fields.If(version >= 5, point.mPosition);
        fields.If(version >= 6, point.mState);
    };
    fields.List(registry.mPoints,
                [&](const RegisteredPoint &point)
                {
                    TransferPointHead(fields, point, links);
                    transferPlace(point);
                });
    if (version >= 4)
    {
        fields.List(registry.mAttachedPoints,
                    [&](const AttachedPoint &point)
                    {
                        TransferPointHead(fields, point, links);
                        fields(point.mEntity, point.mMoreVectors);
                        transferPlace(point);
                    });
    }
    fields(registry.mTree);
}

static bool ReadPointChunk(const ChunkHeader &header, Stream &stream)
{
    const u32 version = header.mVersion;
    if (version < kOldestVersion || version > kNewestVersion)
    {
        return false;
    }
    ResetPointRegistry();
    RecordFields fields(stream, true);
    StoredLinks links;
    fields(links.mIds);
    TransferPoints(fields, sRegistry, version, links);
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
    RecordFields fields(file, false);
    StoredLinks first;
    TransferPoints(fields, registry, kNewestVersion, first);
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
