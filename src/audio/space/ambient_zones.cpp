#include "audio/space/ambient_zones.h"

#include "audio/sounds/sound_chunks.h"
#include "audio/space/ambience.h"
#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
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

static NameHash ReadSampleName(Stream &stream, u32 version)
{
    if (version >= kWithSampleHash)
    {
        return ReadStreamU32(stream);
    }
    char name[256];
    ReadStreamString(stream, name, sizeof(name));
    return HashName(name);
}

static void ReadRoundRegions(AmbientZone &zone, Stream &stream, u32 version)
{
    zone.mCentre = zone.mInnerBox.GetCentre();
    if (version >= kWithSphere)
    {
        zone.mInnerRadius = ReadStreamF32(stream);
        zone.mOuterRadius = ReadStreamF32(stream);
        zone.mCentre = ReadVector3(stream);
    }
}

static void ReadShapeKind(AmbientZone &zone, Stream &stream, u32 version)
{
    if (version >= kWithCylinder)
    {
        zone.mShape = AmbientShape(ReadStreamU32(stream));
        zone.mInnerHeight = ReadStreamF32(stream);
        zone.mOuterHeight = ReadStreamF32(stream);
    }
    else if (zone.mFlags & kOldSphereFlag)
    {
        zone.mShape = AmbientShape::Sphere;
        zone.mFlags &= ~kOldSphereFlag;
    }
}

/// Old zones have their index as their id.
static AmbientZone ReadZone(Stream &stream, u32 version, u32 index)
{
    AmbientZone zone = {.mId = index};
    SkipStreamBytes(stream, version < kWithoutFirstSpareWord ? 8 : 4);
    zone.mInnerBox = ReadBounds(stream);
    zone.mOuterBox = ReadBounds(stream);
    zone.mRotation = version >= kWithRotation ? ReadQuaternion(stream) : Quaternion();
    zone.mCategory = version >= kWithCategory ? ReadStreamU32(stream) : 0;
    SkipStreamBytes(stream, version >= kWithEntryCount ? 4 : 0);
    zone.mSample = ReadSampleName(stream, version);
    if (version >= kWithIds)
    {
        zone.mFlags = ReadStreamU32(stream);
        zone.mId = ReadStreamU32(stream);
        SkipStreamBytes(stream, 4);
    }
    ReadRoundRegions(zone, stream, version);
    zone.mPriority = version >= kWithPriority ? ReadStreamI32(stream) : 0;
    SkipStreamBytes(stream, version >= kWithSpareWords ? 8 : 0);
    ReadShapeKind(zone, stream, version);
    ReadStreamString(stream, nullptr, 0); // its name in the editor
    if (zone.mFlags & kAmbientZoneHasShapes)
    {
        VolumeShapeSet *shapes = new VolumeShapeSet;
        shapes->Read(stream);
        zone.mShapes = shapes;
    }
    if (version >= kWithToolData)
    {
        SkipSoundToolData(stream);
    }
    return zone;
}

static void WriteZone(Stream &stream, const AmbientZone &zone)
{
    WriteStreamU32(stream, 0);
    WriteBounds(stream, zone.mInnerBox);
    WriteBounds(stream, zone.mOuterBox);
    WriteQuaternion(stream, zone.mRotation);
    WriteStreamU32(stream, zone.mCategory);
    WriteStreamU32(stream, 0);
    WriteStreamU32(stream, zone.mSample);
    WriteStreamU32(stream, zone.mShapes ? zone.mFlags | kAmbientZoneHasShapes : zone.mFlags & ~kAmbientZoneHasShapes);
    WriteStreamU32(stream, zone.mId);
    WriteStreamU32(stream, 0);
    WriteStreamF32(stream, zone.mInnerRadius);
    WriteStreamF32(stream, zone.mOuterRadius);
    WriteStreamVector3(stream, zone.mCentre);
    WriteStreamI32(stream, zone.mPriority);
    WriteVector2(stream, {});
    WriteStreamU32(stream, u32(zone.mShape));
    WriteStreamF32(stream, zone.mInnerHeight);
    WriteStreamF32(stream, zone.mOuterHeight);
    WriteStreamString(stream, "");
    if (zone.mShapes)
    {
        zone.mShapes->Write(stream);
    }
    WriteStreamU32(stream, 0); // no tool data
}

static DefaultAmbience ReadDefaultAmbience(const ChunkHeader &header, Stream &stream)
{
    const u32 version = header.mVersion;
    if (version >= kWithEntryCount && ReadStreamU32(stream) != 1)
    {
        stream.Fail("a level has one default ambience");
    }
    SkipStreamBytes(stream, version >= kWithEntryMask ? 4 : 0);
    const f32 volume = ReadStreamFiniteF32(stream);
    return {.mSample = ReadSampleName(stream, version),
            .mVolume = volume,
            .mCategory = version >= kWithCategory ? ReadStreamU32(stream) : 0,
            .mYieldsToMusic = version >= kWithHeaderFlags && header.mMore[1] & kYieldsToMusicFlag};
}

bool ReadAmbientZoneChunk(const ChunkHeader &header, Stream &stream)
{
    StopAmbience();
    if (!sSet.mZones.IsEmpty())
    {
        return SkipChunk(stream);
    }
    SkipStreamBytes(stream, header.mVersion >= kWithIds ? 4 : 0); // the editor's next id
    sSet.mDefault = ReadDefaultAmbience(header, stream);
    const u32 count = CheckStreamCount(stream, header.mMore[0], kLeastZoneSize);
    if (!sSet.mZones.ReserveArray(count))
    {
        stream.Fail("no memory for ambient zones");
    }
    for (u32 index = 0; index < count && !stream.HasFailed(); ++index)
    {
        sSet.mZones.AppendToArray(ReadZone(stream, header.mVersion, index));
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
    WriteStreamU32(stream, 1); // default ambiences
    WriteStreamU32(stream, 0);
    WriteStreamF32(stream, fallback.mVolume);
    WriteStreamU32(stream, fallback.mSample);
    WriteStreamU32(stream, fallback.mCategory);
    for (const AmbientZone &zone : zones)
    {
        WriteZone(stream, zone);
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
