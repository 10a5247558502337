#pragma once

// The rooms of a level. The one in which the first listener stands chooses the reverb (reverb_blend.h), and what stands
// between two places of one room dulls a sound less than a wall does.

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
    bool mIsDefault = false; // only of the first zone: it is everywhere where no other is
};

/// Of the zones that hold the point, the one that does so with the smallest box. Null for none. Good until the zones
/// are cleared.
const ReverbZone *ReverbZoneAt(const Vector3 &point);

/// A step of start-up: occlusion asks the zones from now on.
void StartReverbZones();
/// Once a frame. Outside of all zones the reverb stays as it is.
void UpdateReverbZones();
void ClearReverbZones();

struct ReverbZoneData
{
    ReverbZone mZone;
    Span<const ZoneShape> mShapes;
};

/// In place of the zones that are there.
bool ReadReverbZoneChunk(const ChunkHeader &header, Stream &stream);
void WriteReverbZoneChunk(Stream &stream, Span<const ReverbZoneData> zones);
}
