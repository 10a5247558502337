#include "audio/space/ambient_zones.h"

#include "audio/sounds/sound_chunks.h"
#include "audio/space/ambience.h"
#include "core/streams/record_fields.h"
#include "core/text/name_hash.h"
#include "entity/messages/system_messages.h"
#include "physics/collision/volume_shapes.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/state_chunks.h"

#include <cmath>

namespace Kovra
{
namespace
{
enum AmbienceVersion : u32
{
    kWithoutFirstSpareWord = 1,
    kWithRotation = 2,
    kWithHeaderFlags = 3,
    kWithCategory = 4,
    kWithEntryCount = 5,
    kWithIds = 6,
    kWithSphere = 7,
    kWithEntryMask = 8,
    kWithPriority = 9,
    kWithSpareWords = 10,
    kWithCylinder = 11,
    kWithSampleHash = 13,
    kWithToolData = 14,
    kAmbienceVersion = 14,
};
}

static constexpr u32 kYieldsToMusicFlag = 1; // of the header
static constexpr u32 kOldSphereFlag = 2;     // of a zone
static constexpr u32 kLeastZoneSize = 56;

static AmbientZoneSet sSet;

const AmbientZoneSet &GetAmbientZones()
{
    return sSet;
}

AmbientZone *FindAmbientZone(u32 id)
{
    for (AmbientZone &zone : sSet.mZones)
    {
        if (zone.mId == id)
        {
            return &zone;
        }
    }
    return nullptr;
}

void ClearAmbientZones()
{
    StopAmbience();
    for (const AmbientZone &zone : sSet.mZones)
    {
        delete zone.mShapes;
    }
    sSet = AmbientZoneSet();
}

// Regions

/// Returns the distance from the cylinder's axis as x, and the height that the cylinder needs to reach the point as y.
static Vector2 MeasureInCylinder(const AmbientZone &zone, const Vector3 &point)
{
    const Vector3 local = UndoZoneRotation(point - zone.mCentre, {}, zone.mRotation);
    return {std::sqrt(local.x * local.x + local.z * local.z), 2 * std::fabs(local.y)};
}

static bool IsInOuterRegion(const AmbientZone &zone, const Vector3 &point)
{
    if (zone.mShape == AmbientShape::Sphere)
    {
        return Length3(point - zone.mCentre) <= zone.mOuterRadius;
    }
    if (zone.mShape == AmbientShape::Cylinder)
    {
        const Vector2 measures = MeasureInCylinder(zone, point);
        return measures.x <= zone.mOuterRadius && measures.y <= zone.mOuterHeight;
    }
    return ShapeContainsPoint({zone.mOuterBox, zone.mRotation}, point);
}

bool SoundZoneContainsPoint(const AmbientZone &zone, const Vector3 &point)
{
    const bool asksShapes = zone.mShapes && zone.mFlags & kAmbientZoneHasShapes;
    return IsInOuterRegion(zone, point) &&
           (!asksShapes || zone.mShapes->ContainsPoint(point) != bool(zone.mFlags & kAmbientZoneShapesInverted));
}

f32 GetAmbientZoneWeight(const AmbientZone &zone, const Vector3 &point)
{
    if (zone.mShape == AmbientShape::Sphere)
    {
        return GetFalloff(Length3(point - zone.mCentre), zone.mInnerRadius, zone.mOuterRadius);
    }
    if (zone.mShape == AmbientShape::Cylinder)
    {
        const Vector2 measures = MeasureInCylinder(zone, point);
        return GetFalloff(measures.x, zone.mInnerRadius, zone.mOuterRadius) *
               GetFalloff(measures.y, zone.mInnerHeight, zone.mOuterHeight);
    }
    const Vector3 local = UndoZoneRotation(point, zone.mOuterBox.GetCentre(), zone.mRotation);
    f32 weight = 1;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        const Bounds::Range &inner = zone.mInnerBox[axis], &outer = zone.mOuterBox[axis];
        weight *= local[axis] < inner.mMin ? GetFalloff(-local[axis], -inner.mMin, -outer.mMin)
                                           : GetFalloff(local[axis], inner.mMax, outer.mMax);
    }
    return weight;
}

static Bounds GetOuterBounds(const AmbientZone &zone)
{
    const bool isCylinder = zone.mShape == AmbientShape::Cylinder;
    if (!isCylinder && zone.mShape != AmbientShape::Sphere)
    {
        return ZoneShape{zone.mOuterBox, zone.mRotation}.GetBounds();
    }
    const Vector3 half = {zone.mOuterRadius, isCylinder ? zone.mOuterHeight / 2 : zone.mOuterRadius, zone.mOuterRadius};
    ZoneShape around = {.mRotation = isCylinder ? zone.mRotation : Quaternion()};
    around.mBox.IncludePoint(zone.mCentre - half);
    around.mBox.IncludePoint(zone.mCentre + half);
    return around.GetBounds();
}

// Files

static void TransferSampleName(RecordFields &fields, u32 version, const NameHash &sample)
{
    version >= kWithSampleHash ? fields(sample)
                               : fields.Text(nullptr, [&](const char *name) { fields.Set(sample, HashName(name)); });
}

static void TransferShapeKind(RecordFields &fields, u32 version, const AmbientZone &zone)
{
    if (version >= kWithCylinder)
    {
        fields(zone.mShape, zone.mInnerHeight, zone.mOuterHeight);
    }
    else if (zone.mFlags & kOldSphereFlag)
    {
        fields.Set(zone.mShape, AmbientShape::Sphere);
        fields.Set(zone.mFlags, zone.mFlags & ~kOldSphereFlag);
    }
}

static void TransferZone(RecordFields &fields, u32 version, const AmbientZone &zone)
{
    fields.Unused(version < kWithoutFirstSpareWord ? 8 : 4);
    fields(zone.mInnerBox, zone.mOuterBox);
    fields.If(version >= kWithRotation, zone.mRotation);
    fields.If(version >= kWithCategory, zone.mCategory);
    fields.Unused(version >= kWithEntryCount ? 4 : 0);
    TransferSampleName(fields, version, zone.mSample);
    if (version >= kWithIds)
    {
        const u32 others = zone.mFlags & ~kAmbientZoneHasShapes;
        fields.Set(zone.mFlags, fields.Value(zone.mShapes ? others | kAmbientZoneHasShapes : others));
        fields(zone.mId);
        fields.Unused(4);
    }
    fields.Set(zone.mCentre, zone.mInnerBox.GetCentre());
    fields.If(version >= kWithSphere, zone.mInnerRadius, zone.mOuterRadius, zone.mCentre);
    fields.If(version >= kWithPriority, zone.mPriority);
    fields.Unused(version >= kWithSpareWords ? 8 : 0);
    TransferShapeKind(fields, version, zone);
    fields.UnusedTexts(1); // its name in the editor
    if (fields.IsReading() && zone.mFlags & kAmbientZoneHasShapes)
    {
        fields.Edit(zone.mShapes) = new VolumeShapeSet;
    }
    if (zone.mShapes)
    {
        fields(*zone.mShapes);
    }
    if (version >= kWithToolData)
    {
        SkipSoundToolData(fields);
    }
}

static void TransferDefault(RecordFields &fields, u32 version, const DefaultAmbience &ambience)
{
    if (version >= kWithEntryCount)
    {
        fields.Expect(1);
    }
    fields.Unused(version >= kWithEntryMask ? 4 : 0);
    fields(ambience.mVolume);
    TransferSampleName(fields, version, ambience.mSample);
    fields.If(version >= kWithCategory, ambience.mCategory);
}

bool ReadAmbientZoneChunk(const ChunkHeader &header, Stream &stream)
{
    StopAmbience();
    if (!sSet.mZones.IsEmpty())
    {
        return SkipChunk(stream);
    }
    SkipStreamBytes(stream, header.mVersion >= kWithIds ? 4 : 0); // the editor's next id
    RecordFields fields(stream, true);
    TransferDefault(fields, header.mVersion, sSet.mDefault);
    sSet.mDefault.mYieldsToMusic = header.mVersion >= kWithHeaderFlags && header.mMore[1] & kYieldsToMusicFlag;
    const u32 count = CheckStreamCount(stream, header.mMore[0], kLeastZoneSize);
    if (!sSet.mZones.ReserveArray(count))
    {
        stream.Fail("no memory for ambient zones");
    }
    for (u32 index = 0; index < count && !stream.HasFailed(); ++index)
    {
        sSet.mZones.AppendToArray({.mId = index}); // old zones have no other
        TransferZone(fields, header.mVersion, sSet.mZones[index]);
    }
    sSet.mTree.Read(stream, count);
    if (stream.HasFailed())
    {
        ClearAmbientZones();
    }
    return !stream.HasFailed();
}

void WriteAmbientZoneChunk(Stream &stream, const DefaultAmbience &fallback, Span<const AmbientZone> zones)
{
    DynamicArray<Bounds> boxes;
    u32 nextId = 0;
    for (const AmbientZone &zone : zones)
    {
        nextId = zone.mId < nextId ? nextId : zone.mId + 1;
        if (!boxes.GrowAndAppend(GetOuterBounds(zone)))
        {
            stream.Fail("no memory for ambient zones");
        }
    }
    BeginChunk(stream, ChunkCode("SBSN"), kAmbienceVersion, 0);
    WriteStreamU32(stream, zones.mCount);
    WriteStreamU32(stream, fallback.mYieldsToMusic ? kYieldsToMusicFlag : 0);
    WriteStreamU32(stream, nextId);
    RecordFields fields(stream, false);
    TransferDefault(fields, kAmbienceVersion, fallback);
    for (const AmbientZone &zone : zones)
    {
        TransferZone(fields, kAmbienceVersion, zone);
    }
    WriteZoneTree(stream, boxes);
    EndChunk(stream);
}

bool ReadAmbientZoneState(const ChunkHeader &header, Stream &stream)
{
    if (header.mVersion > 0 || ReadStreamCount(stream, sizeof(u32)) != sSet.mZones.GetCount())
    {
        return false;
    }
    for (AmbientZone &zone : sSet.mZones)
    {
        zone.mFlags = ReadStreamU32(stream);
    }
    return !stream.HasFailed();
}

void WriteAmbientZoneState(Stream &stream)
{
    if (sSet.mZones.IsEmpty())
    {
        return;
    }
    BeginChunk(stream, ChunkCode("SBIG"), 0, 0);
    WriteStreamU32(stream, sSet.mZones.GetCount());
    for (const AmbientZone &zone : sSet.mZones)
    {
        WriteStreamU32(stream, zone.mFlags);
    }
    EndChunk(stream);
}

static bool HandleAmbientZoneMessage(const EntityMessage &message)
{
    const auto *change = message.GetPayload<SoundZonePayload>();
    if (AmbientZone *zone = change ? FindAmbientZone(change->mZone) : nullptr)
    {
        zone->mFlags = (zone->mFlags & ~change->mMask) | (change->mBits & change->mMask);
    }
    return true;
}

void RegisterAmbientZoneReaders()
{
    SetChunkReader(ChunkCode("SBSN"), ReadAmbientZoneChunk);
    SetStateChunkReader(ChunkCode("SBIG"), ReadAmbientZoneState);
    SetStateChunkWriter(ChunkCode("SBIG"), WriteAmbientZoneState);
    SetEngineMessageHandler(MessageId::SetSoundZone, HandleAmbientZoneMessage);
}
}
