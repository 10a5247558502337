#pragma once

// The background of a level: wind, rain, the hum of a room. Each zone names a streamed sound, which is fully heard in
// the zone's inner region and fades out towards the border of its outer one. The default ambience fills what they
// leave. This is the data; ambience.h plays it.

#include "audio/space/zone_shape.h"
#include "audio/space/zone_tree.h"

namespace Kovra
{
class VolumeShapeSet;
struct ChunkHeader;

/// As in data files. Any other value is a box.
enum class AmbientShape : u32
{
    Box,
    Sphere,
    Cylinder, // upright, unless it is turned
};

/// As in data files.
enum AmbientZoneFlags : u32
{
    kAmbientZoneEnabled = 0x1,
    kAmbientZoneHasShapes = 0x4, // the listener must be inside of these too
    kAmbientZoneShapesInverted = 0x8,
};

struct AmbientZone
{
    u32 mId = 0;            // for MessageId::SetSoundZone, which changes the flags
    NameHash mSample = 0;   // a streamed source; 0: silence
    NameHash mCategory = 0; // 0: DefaultAmbientCategory
    i32 mPriority = 0;      // a lower one is heard only as far as this leaves room
    u32 mFlags = kAmbientZoneEnabled;
    AmbientShape mShape = AmbientShape::Box;

    Bounds mInnerBox, mOuterBox;
    Quaternion mRotation; // of the boxes, about the outer one's centre, and of the cylinder

    // Sphere and cylinder.
    Vector3 mCentre;
    f32 mInnerRadius = 5, mOuterRadius = 20;
    f32 mInnerHeight = 5, mOuterHeight = 5; // from end to end

    const VolumeShapeSet *mShapes = nullptr;
};

struct DefaultAmbience
{
    NameHash mSample = 0;
    f32 mVolume = 1;
    NameHash mCategory = 0;
    bool mYieldsToMusic = false; // while music plays, neither it nor any zone is heard
};

/// What the level has brought.
struct AmbientZoneSet
{
    DefaultAmbience mDefault;
    DynamicArray<AmbientZone> mZones; // it owns their shapes
    ZoneTree mTree;
};
const AmbientZoneSet &GetAmbientZones();

/// Null when there is none.
AmbientZone *FindAmbientZone(u32 id);

/// In its outer region and its shapes, whether it is enabled or not.
bool SoundZoneContainsPoint(const AmbientZone &zone, const Vector3 &point);
/// 1 in the inner region, 0 beyond the outer one.
f32 GetAmbientZoneWeight(const AmbientZone &zone, const Vector3 &point);

/// Also ends what they play, at once.
void ClearAmbientZones();

/// Enters the reader of "SBSN", the flags in saved states ("SBIG"), and the message that changes them.
void RegisterAmbientZoneReaders();

/// Main thread. A level has one: with zones loaded, another is refused.
bool ReadAmbientZoneChunk(const ChunkHeader &header, Stream &stream);
void WriteAmbientZoneChunk(Stream &stream, const DefaultAmbience &fallback, Span<const AmbientZone> zones);

/// Refused for another number of zones.
bool ReadAmbientZoneState(const ChunkHeader &header, Stream &stream);
void WriteAmbientZoneState(Stream &stream);
}
