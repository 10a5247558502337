/*
 * Finds the reverb zone around a point, sets the shared reverb from the zone of the first
 * listener, and reads and writes the zones as a chunk. A lookup goes from a tree leaf to the box
 * of the same index, and from there to its zone. The order of the boxes ties the tree to the
 * arrays, so reader and writer have to keep it. The state is one zone set, which a load builds
 * apart from the one in use.
 */
#include "audio/space/reverb_zones.h"

#include "audio/space/listeners.h"
#include "audio/space/occlusion.h"
#include "audio/space/reverb_blend.h"
#include "audio/space/zone_tree.h"
#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "resources/chunks/chunk_file.h"

namespace Kovra
{
namespace
{
struct ReverbBox : ZoneShape
{
    // Into mZones; it isn't the zone's mId.
    u32 mZone; // index
};

struct ReverbZoneSet
{
    DynamicArray<ReverbZone> mZones;
    DynamicArray<ReverbBox> mBoxes; // zone after zone
    ZoneTree mTree;                 // over the boxes. Without one only the default zone is found.
};
}

static constexpr u32 kWithVolume = 1;   // version of a zone
static constexpr u32 kBoxesVersion = 1; // of the block in it; any other is empty
static constexpr u32 kDefaultZoneFlag = 1;
// Two version words and a preset, 3 * 4 bytes: a zone with neither boxes nor volume. A larger
// value could refuse valid data.
static constexpr u32 kLeastZoneSize = 12;

static ReverbZoneSet sSet;

// An eighth of the volume, which is enough for comparisons. Rotation doesn't change it.
static f32 GetRelativeSize(const ReverbBox &box)
{
    const Vector3 half = box.mBox.GetHalfExtents();
    return half.x * half.y * half.z;
}

const ReverbZone *ReverbZoneAt(const Vector3 &point)
{
    const ReverbBox *smallest = nullptr;
    QueryZoneTree(sSet.mTree,
                  point,
                  [&](u32 leaf)
                  {
                      const ReverbBox &box = sSet.mBoxes[leaf];
                      // The tree is built from axis-aligned bounds, so a rotated box needs the
                      // exact test too. Of two boxes of equal size the one visited first stays.
                      if (ShapeContainsPoint(box, point) &&
                          (!smallest || GetRelativeSize(box) < GetRelativeSize(*smallest)))
                      {
                          smallest = &box;
                      }
                      return true;
                  });
    if (smallest)
    {
        return &sSet.mZones[smallest->mZone];
    }
    return !sSet.mZones.IsEmpty() && sSet.mZones[0].mIsDefault ? &sSet.mZones[0] : nullptr;
}

// Two points outside the boxes share the default zone, if there is one, and so count as being in
// the same room. Without it, a point in no zone shares a room with nothing.
static bool AreInSameZone(const Vector3 &a, const Vector3 &b)
{
    const ReverbZone *zone = ReverbZoneAt(a);
    return zone && zone == ReverbZoneAt(b);
}

void StartReverbZones()
{
    gOcclusionRules.mAreInSameRoom = AreInSameZone;
}

void UpdateReverbZones()
{
    Vector3 listener;
    GetListenerTransform(&listener, nullptr, 0);
    if (const ReverbZone *zone = ReverbZoneAt(listener))
    {
        SetReverb(zone->mPreset, zone->mVolume);
    }
}

void ClearReverbZones()
{
    sSet = ReverbZoneSet();
}

static void ReadZone(ReverbZoneSet &set, Stream &stream)
{
    ReverbZone zone;
    bool hasMemory = true;
    const u32 version = ReadStreamU32(stream);
    if (ReadStreamU32(stream) == kBoxesVersion)
    {
        zone.mId = ReadStreamU32(stream);
        const u32 count = ReadStreamCount(stream, sizeof(ZoneShape));
        zone.mIsDefault = ReadStreamU32(stream) & kDefaultZoneFlag;
        for (u32 i = 0; i < count; ++i)
        {
            // The zone itself is appended last, so the current count is the index it will get. The
            // braces guarantee that the bounds are read before the rotation, which function
            // arguments wouldn't.
            hasMemory &=
                set.mBoxes.GrowAndAppend({{ReadBounds(stream), ReadQuaternion(stream)}, set.mZones.GetCount()});
        }
        ReadStreamString(stream, nullptr, 0); // its name in the editor
    }
    zone.mPreset = ReadStreamU32(stream);
    zone.mVolume = version >= kWithVolume ? ReadStreamFiniteF32(stream) : 1;
    if (!hasMemory || !set.mZones.GrowAndAppend(zone))
    {
        stream.Fail("no memory for reverb zones");
    }
}

static void WriteZone(Stream &stream, const ReverbZoneData &data)
{
    WriteStreamU32(stream, kWithVolume);
    WriteStreamU32(stream, kBoxesVersion);
    WriteStreamU32(stream, data.mZone.mId);
    WriteStreamU32(stream, data.mShapes.mCount);
    WriteStreamU32(stream, data.mZone.mIsDefault ? kDefaultZoneFlag : 0);
    for (const ZoneShape &shape : data.mShapes)
    {
        WriteBounds(stream, shape.mBox);
        WriteQuaternion(stream, shape.mRotation);
    }
    WriteStreamString(stream, "");
    WriteStreamU32(stream, data.mZone.mPreset);
    WriteStreamF32(stream, data.mZone.mVolume);
}

bool ReadReverbZoneChunk(const ChunkHeader &header, Stream &stream)
{
    if (header.mVersion > 0)
    {
        return false;
    }
    ReverbZoneSet set;
    const bool hasTree = ReadStreamU32(stream) != 0;
    for (u32 left = ReadStreamCount(stream, kLeastZoneSize); left > 0; --left)
    {
        ReadZone(set, stream);
    }
    const u32 leafCount = hasTree ? ReadStreamU32(stream) : 0;
    // The tree checks its leaves against leafCount. Together with this limit that keeps the index
    // into mBoxes in ReverbZoneAt within range.
    if (leafCount > set.mBoxes.GetCount())
    {
        stream.Fail("the tree has more leaves than the zones have boxes");
    }
    else if (leafCount != 0)
    {
        set.mTree.Read(stream, leafCount);
    }
    if (!stream.HasFailed())
    {
        // Until here the old zones are untouched, so a failed load leaves them in use. From here
        // on, pointers returned earlier by ReverbZoneAt are invalid.
        sSet = std::move(set);
    }
    return !stream.HasFailed();
}

void WriteReverbZoneChunk(Stream &stream, Span<const ReverbZoneData> zones)
{
    BeginChunk(stream, ChunkCode("RVBV"), 0, 0);
    WriteStreamU32(stream, 1); // with a tree
    WriteStreamU32(stream, zones.mCount);
    // Collected in the order in which ReadZone appends the boxes, so that leaf n means box n.
    DynamicArray<Bounds> boxes;
    for (const ReverbZoneData &zone : zones)
    {
        WriteZone(stream, zone);
        for (const ZoneShape &shape : zone.mShapes)
        {
            if (!boxes.GrowAndAppend(shape.GetBounds()))
            {
                stream.Fail("no memory for reverb zones");
            }
        }
    }
    WriteStreamU32(stream, boxes.GetCount());
    if (!boxes.IsEmpty())
    {
        WriteZoneTree(stream, boxes);
    }
    EndChunk(stream);
}
}
