#pragma once

// The background of a level: wind, rain, the hum of a room. Each zone names a streamed sound, which is fully heard in
// the zone's inner region and fades out towards the border of its outer one. The default ambience fills the rest. This
// is the data; ambience.h plays it.

#include "audio/space/zone_shape.h"
#include "audio/space/zone_tree.h"

namespace Kovra
{
class VolumeShapeSet;
struct ChunkHeader;

/// Values are stored in data files. Any other value is a box.
enum class AmbientShape : u32
{
    Box,
    Sphere,
    Cylinder, // upright, unless it is turned
};

/// Values are stored in data files.
enum AmbientZoneFlags : u32
{
    kAmbientZoneEnabled = 0x1,
    kAmbientZoneHasShapes = 0x4, // the listener must also be inside its shapes
    kAmbientZoneShapesInverted = 0x8,
};

struct AmbientZone
{
    u32 mId = 0;            // for MessageId::SetSoundZone, which changes the flags
    NameHash mSample = 0;   // a streamed source; 0: silence
    NameHash mCategory = 0; // 0: DefaultAmbientCategory
    i32 mPriority = 0;      // zones of lower priority get only the weight that this one leaves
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
    bool mYieldsToMusic = false; // all ambience is silent while music plays
};

/// The ambience of the current level.
struct AmbientZoneSet
{
    DefaultAmbience mDefault;
    DynamicArray<AmbientZone> mZones; // the set owns their shapes
    ZoneTree mTree;
};
const AmbientZoneSet &GetAmbientZones();

/// Returns null if there is none.
AmbientZone *FindAmbientZone(u32 id);

/// Returns true if the point is in the zone's outer region and its shapes. Ignores whether the zone is enabled.
bool SoundZoneContainsPoint(const AmbientZone &zone, const Vector3 &point);
/// Returns 1 in the inner region, falling to 0 at the border of the outer one.
f32 GetAmbientZoneWeight(const AmbientZone &zone, const Vector3 &point);

/// Removes all zones and stops their sounds at once.
void ClearAmbientZones();

/// Registers the readers of "SBSN" and of the flags in saved states ("SBIG"), and the message that changes the flags.
void RegisterAmbientZoneReaders();

/// Main thread. A level has one chunk: refuses another while zones are loaded.
bool ReadAmbientZoneChunk(const ChunkHeader &header, Stream &stream);
void WriteAmbientZoneChunk(Stream &stream, const DefaultAmbience &fallback, Span<const AmbientZone> zones);

/// Refuses a state with a different number of zones.
bool ReadAmbientZoneState(const ChunkHeader &header, Stream &stream);
void WriteAmbientZoneState(Stream &stream);
}
