#pragma once

// Places of a level in named sets, each place with a number in its set. Main thread.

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

/// By number; those that no file has are as above. Empty when there is no such set.
Span<const StopPoint> GetStopPoints(NameHash set);

/// A step of shut-down.
void ClearStopSets();

// One chunk names a set, those behind it hold its places.
bool ReadStopSetChunk(const ChunkHeader &header, Stream &stream);
bool ReadStopPointChunk(const ChunkHeader &header, Stream &stream);
void WriteStopPoints(Stream &stream, const char *set, Span<const StopPoint> points);
}
