#pragma once

// Named sets of places in a level. Each place has a number in its set. Main thread.

#include "core/maths/matrix.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

struct StopPoint
{
    Vector3 mPosition{0, -0.2f, 0};
    Matrix3 mOrientation;
    u32 mValue = 0;
};

/// Returns the places of a set by number. Numbers missing from the files have the default values above. Empty if there
/// is no such set.
Span<const StopPoint> GetStopPoints(NameHash set);

/// Shut-down step.
void ClearStopSets();

// One chunk names a set, the following ones contain its places.
bool ReadStopSetChunk(const ChunkHeader &header, Stream &stream);
bool ReadStopPointChunk(const ChunkHeader &header, Stream &stream);
void WriteStopPoints(Stream &stream, const char *set, Span<const StopPoint> points);
}
