#pragma once

// The rooms of a level. The room of the first listener chooses the reverb (reverb_blend.h), and obstacles inside a
// single room muffle a sound less than a wall does.

#include "audio/space/zone_shape.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

struct ReverbZone
{
    u32 mId = 0;
    NameHash mPreset = 0;
    f32 mVolume = 1;
    bool mIsDefault = false; // only for the first zone: applies wherever no other does
};

/// Returns the zone that contains the point, preferring the smallest box; null if there is none. The pointer stays
/// valid until the zones are cleared.
const ReverbZone *ReverbZoneAt(const Vector3 &point);

/// A step of start-up: connects occlusion to the zones.
void StartReverbZones();
/// Once a frame. Outside all zones the reverb stays unchanged.
void UpdateReverbZones();
void ClearReverbZones();

struct ReverbZoneData
{
    ReverbZone mZone;
    Span<const ZoneShape> mShapes;
};

/// Replaces all zones.
bool ReadReverbZoneChunk(const ChunkHeader &header, Stream &stream);
void WriteReverbZoneChunk(Stream &stream, Span<const ReverbZoneData> zones);
}
